import type { UISystemMessage } from '../../vl_chat_ui/models/UIMessage.ts';
import { KnText } from '../../vl_common/component/KnText.tsx';
import { ColorToken } from '../../vl_theme/ColorToken.ts';
import { PreviewText } from './PreviewText.tsx';
import styles from './SystemMessage.module.css';

/** A notice between the messages. */
export function SystemMessage({ message }: { message: UISystemMessage }) {
  return (
    <div className={styles.notice}>
      <KnText.labelSmall colorToken={ColorToken.onSurfaceVariant} textAlign="center" dir="auto">
        <PreviewText message={message} />
      </KnText.labelSmall>
    </div>
  );
}
