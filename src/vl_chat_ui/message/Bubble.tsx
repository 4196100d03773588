import type { ReactNode } from 'react';
import type { ChatUIConfig } from '../chat/ChatUIConfig.ts';
import type { UICustomMessage, UITextMessage } from '../models/UIMessage.ts';
import styles from './Bubble.module.css';
import { beginningOf } from './beginningOf.ts';
import { isConsistsOfEmojis } from './isConsistsOfEmojis.ts';
import { TextMessage } from './TextMessage.tsx';

interface BubbleProps {
  message: UITextMessage | UICustomMessage;
  uiConfig: ChatUIConfig;
}

export function Bubble({ message, uiConfig }: BubbleProps) {
  const { isMe, repliedMessageId } = message;
  const quote = repliedMessageId ? uiConfig.repliedMessageBuilder(message) : undefined;
  const onTap = () => uiConfig.onMessageTap(message);

  if (message.type === 'custom') {
    return (
      <Background isMe={isMe} isBare={message.viewWithoutBubble} onTap={onTap}>
        {quote}
        {uiConfig.customMessageBuilder(message)}
      </Background>
    );
  }
  const text = message.text.trim();
  const beginning = beginningOf(text);
  const isCut = beginning.length < text.length;
  if (!isCut && isConsistsOfEmojis(message.text)) {
    return (
      <Background isMe={isMe} isBare={!quote}>
        {quote}
        <div className={styles.emoji}>{message.text}</div>
      </Background>
    );
  }
  return (
    <Background isMe={isMe} onTap={isCut ? onTap : undefined}>
      {quote}
      <TextMessage text={beginning} isCut={isCut} uiConfig={uiConfig} />
    </Background>
  );
}

interface BackgroundProps {
  isMe: boolean;
  /** The content stands alone. */
  isBare?: boolean;
  onTap?: () => void;
  children: ReactNode;
}

function Background({ isMe, isBare, onTap, children }: BackgroundProps) {
  const look = isBare ? '' : `${styles.bubble} ${isMe ? styles.own : ''}`;
  return (
    // biome-ignore lint/a11y: whatever a tap opens has a button of its own; the keyboard's menu key needs the focus here
    <div className={look} onClick={onTap} tabIndex={0}>
      {children}
    </div>
  );
}
