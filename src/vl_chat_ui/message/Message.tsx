import type { ChatUIConfig } from '../chat/ChatUIConfig.ts';
import type { UICustomMessage, UITextMessage } from '../models/UIMessage.ts';
import styles from './Message.module.css';
import { MessageStatus } from './MessageStatus.tsx';
import { TextMessage } from './TextMessage.tsx';
import { UserName } from './UserName.tsx';

export interface MessageProps {
  message: UITextMessage | UICustomMessage;
  showName: boolean;
  uiConfig: ChatUIConfig;
}

/** A message in its bubble, with whoever wrote it on one side and how it fares on the other. */
export function Message({ message, showName, uiConfig }: MessageProps) {
  const { isMe, author, status } = message;
  const bubble = (
    // biome-ignore lint/a11y: what a tap opens can be reached with the buttons inside
    <div className={styles.bubble} onClick={() => uiConfig.onMessageTap(message)}>
      {message.repliedMessageId && uiConfig.repliedMessageBuilder(message)}
      {message.type === 'text' ? (
        <TextMessage message={message} uiConfig={uiConfig} />
      ) : (
        uiConfig.customMessageBuilder(message)
      )}
    </div>
  );
  return (
    <div className={`${styles.row} ${isMe ? styles.own : ''}`}>
      {!isMe && uiConfig.avatarBuilder(message)}
      <div className={styles.column}>
        {showName && <UserName user={author} />}
        {uiConfig.contextMenuBuilder(message, bubble)}
      </div>
      <MessageStatus status={status} onTap={() => uiConfig.onMessageStatusTap(message)} />
    </div>
  );
}
