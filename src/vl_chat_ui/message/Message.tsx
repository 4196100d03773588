import type { ChatUIConfig } from '../chat/ChatUIConfig.ts';
import { type UICustomMessage, UIMessageStatus, type UITextMessage } from '../models/UIMessage.ts';
import { Bubble } from './Bubble.tsx';
import styles from './Message.module.css';
import { MessageStatus } from './MessageStatus.tsx';
import { Reactions } from './Reactions.tsx';
import { SwipeToReply } from './SwipeToReply.tsx';

interface MessageProps {
  message: UITextMessage | UICustomMessage;
  uiConfig: ChatUIConfig;
}

/** The row of a message: its author, its bubble, and whether it was sent. */
export function Message({ message, uiConfig }: MessageProps) {
  const { isMe, status, showsProgress, reactions = [] } = message;
  const isOnItsWay = status === UIMessageStatus.sending || status === UIMessageStatus.error;
  const { onSwipeToReply } = uiConfig;
  return (
    <SwipeToReply
      id={message.id}
      onSwipe={isOnItsWay || !onSwipeToReply ? undefined : () => onSwipeToReply(message)}
    >
      <div className={`${styles.row} ${isMe ? styles.own : ''}`}>
        {!isMe && uiConfig.avatarBuilder(message)}
        <div className={styles.column}>
          {uiConfig.contextMenuBuilder(message, <Bubble message={message} uiConfig={uiConfig} />)}
          {reactions.length > 0 && <Reactions reactions={reactions} />}
        </div>
        <MessageStatus
          status={showsProgress && status === UIMessageStatus.sending ? undefined : status}
          onTap={() => uiConfig.onMessageStatusTap(message)}
        />
      </div>
    </SwipeToReply>
  );
}
