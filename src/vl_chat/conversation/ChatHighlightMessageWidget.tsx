import { useSyncExternalStore } from 'react';
import { KnIcon } from '../../vl_common/component/KnIcon.tsx';
import { KnText } from '../../vl_common/component/KnText.tsx';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { ColorToken } from '../../vl_theme/ColorToken.ts';
import type { ChatGeneralHandler } from '../handler/ChatGeneralHandler.ts';
import styles from './ChatHighlightMessageWidget.module.css';

const MOST = 9999;

/** Round buttons above the bar. They lead to what has come while nobody saw the chat, and back to the newest message. */
export function ChatHighlightMessageWidget({ chat }: { chat: ChatGeneralHandler }) {
  const text = useText();
  const missed = useNotifier(chat.highlightMessageHandler.highlights);
  const { unreadMessageCount, firstUnreadMessage, reactionMessageList, mentionMessageList } =
    missed;
  const { loaded, isReaderAway } = chat.dataController;
  const isAway = useNotifier(isReaderAway);
  const newest = useSyncExternalStore(loaded.subscribe, () => loaded.value.messages[0]);
  // The buttons would cover what people have just written. What they wrote before may stand below messages that came late.
  const hasAnswered = newest?.isMe && newest.createdAt > missed.newestTime;
  const areInTheWay = hasAnswered && !isAway;
  const button = (
    name: string,
    icon: JumpButtonProps['icon'],
    count: number,
    target: string | undefined,
  ) => (
    <JumpButton
      label={text(name, { count: String(count) })}
      icon={icon}
      isUpwards={name === 'vl_chat.jump_to_first_unread'}
      count={count}
      onTap={target && !areInTheWay ? () => void chat.jumpToHighlight(target) : undefined}
    />
  );
  return (
    <div className={styles.buttons}>
      {button(
        'vl_chat.jump_to_first_unread',
        'icon_arrow_down',
        unreadMessageCount,
        firstUnreadMessage,
      )}
      {button(
        'vl_chat.jump_to_reaction',
        'chat_highlight_reaction',
        reactionMessageList.length,
        reactionMessageList[0],
      )}
      {button(
        'vl_chat.jump_to_mention',
        'chat_highlight_mention',
        mentionMessageList.length,
        mentionMessageList[0],
      )}
      <JumpButton
        label={text('vl_chat.jump_to_newest')}
        icon="icon_arrow_down"
        onTap={isAway ? () => void chat.scrollToNewestMessage() : undefined}
      />
    </div>
  );
}

interface JumpButtonProps {
  label: string;
  icon: 'icon_arrow_down' | 'chat_highlight_reaction' | 'chat_highlight_mention';
  isUpwards?: boolean;
  count?: number;
  /** Without it the button is gone, and the others take its place. */
  onTap: (() => void) | undefined;
}

function JumpButton({ label, icon, isUpwards, count = 0, onTap }: JumpButtonProps) {
  return (
    <button
      type="button"
      className={`${styles.button} ${onTap ? '' : styles.gone}`}
      aria-label={label}
      // The field keeps the focus, and the phone its keyboard.
      onPointerDown={(event) => event.preventDefault()}
      onClick={onTap}
    >
      <span className={isUpwards ? styles.upwards : undefined}>
        <KnIcon icon={icon} color={ColorToken.onSurface} />
      </span>
      {count > 0 && (
        <span className={styles.badge}>
          <KnText.bodySmall>{count > MOST ? `${MOST}+` : count}</KnText.bodySmall>
        </span>
      )}
    </button>
  );
}
