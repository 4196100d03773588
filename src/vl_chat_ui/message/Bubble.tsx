import type { ReactNode } from 'react';
import { passFocusOn } from '../../vl_common/component/page/passFocusOn.ts';
import type { ChatUIConfig } from '../chat/ChatUIConfig.ts';
import type { UICustomMessage, UIMessage, UITextMessage } from '../models/UIMessage.ts';
import styles from './Bubble.module.css';
import { Byline } from './Byline.tsx';
import { beginningOf } from './beginningOf.ts';
import { isConsistsOfEmojis } from './isConsistsOfEmojis.ts';
import { TextMessage } from './TextMessage.tsx';

interface BubbleProps {
  message: UITextMessage | UICustomMessage;
  uiConfig: ChatUIConfig;
}

export function Bubble({ message, uiConfig }: BubbleProps) {
  const { repliedMessageId } = message;
  const quote = repliedMessageId ? uiConfig.repliedMessageBuilder(message) : undefined;
  const onTap = () => uiConfig.onMessageTap(message);

  if (message.type === 'custom') {
    return (
      <Background message={message} isBare={message.viewWithoutBubble && !quote} onTap={onTap}>
        {quote}
        {uiConfig.customMessageBuilder(message)}
      </Background>
    );
  }
  const card = uiConfig.cardBuilder(message.text);
  if (card) {
    return (
      <Background message={message} isBare={!quote} onTap={onTap}>
        {quote}
        {card}
      </Background>
    );
  }
  const text = message.text.trim();
  const beginning = beginningOf(text);
  const isCut = beginning.length < text.length;
  if (!isCut && isConsistsOfEmojis(message.text)) {
    return (
      <Background message={message} isBare={!quote}>
        {quote}
        <div className={styles.emoji}>{message.text}</div>
      </Background>
    );
  }
  return (
    <Background message={message} onTap={isCut ? onTap : undefined}>
      {quote}
      <TextMessage text={beginning} isCut={isCut} uiConfig={uiConfig} />
      {message.previewData && uiConfig.linkPreviewBuilder(message.previewData)}
    </Background>
  );
}

interface BackgroundProps {
  message: UIMessage;
  /** The content has no bubble around it, like a photo. */
  isBare?: boolean;
  onTap?: () => void;
  children: ReactNode;
}

function Background({ message, isBare, onTap, children }: BackgroundProps) {
  const look = `${isBare ? '' : styles.bubble} ${message.isMe ? styles.own : ''}`;
  return (
    // biome-ignore lint/a11y: whatever a tap opens has a button of its own; Enter and the menu key need the focus here
    <div ref={passFocusOn} className={`${styles.message} ${look}`} onClick={onTap} tabIndex={0}>
      <Byline message={message} />
      {children}
    </div>
  );
}
