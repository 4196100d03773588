import type { ChatUIConfig } from '../chat/ChatUIConfig.ts';
import type { UITextMessage } from '../models/UIMessage.ts';
import styles from './TextMessage.module.css';

export function TextMessage({ message }: { message: UITextMessage; uiConfig: ChatUIConfig }) {
  return <div className={styles.text}>{message.text.trim()}</div>;
}
