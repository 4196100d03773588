import type { UIMessage } from '../../vl_chat_ui/models/UIMessage.ts';
import { KnText } from '../../vl_common/component/KnText.tsx';
import { getUserShowName } from '../../vl_common/utils/getUserShowName.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { PreviewText } from './PreviewText.tsx';
import styles from './RepliedMessage.module.css';

interface RepliedMessageProps {
  message: UIMessage;
  /** Whether the user has written the answer. */
  isInOwn: boolean;
  onTap: () => void;
}

/** The quoted message above its answer. */
export function RepliedMessage({ message, isInOwn, onTap }: RepliedMessageProps) {
  const author = useNotifier(message.author.profileRecord);
  return (
    <button
      type="button"
      className={`${styles.quote} ${isInOwn ? styles.own : ''}`}
      onClick={(event) => {
        event.stopPropagation();
        onTap();
      }}
    >
      <KnText.labelMedium isBold maxLines={1} dir="auto">
        {getUserShowName(author)}
      </KnText.labelMedium>
      <KnText.labelSmall maxLines={2} dir="auto">
        <PreviewText message={message} />
      </KnText.labelSmall>
    </button>
  );
}
