import { Fragment } from 'react';
import { useText } from '../../vl_common/utils/useText.ts';
import type { ChatUIConfig } from '../chat/ChatUIConfig.ts';
import styles from './TextMessage.module.css';
import { type TextPart, textParts } from './textParts.ts';

interface TextMessageProps {
  text: string;
  /** Whether the bubble shows only the beginning of the text. */
  isCut: boolean;
  uiConfig: ChatUIConfig;
}

export function TextMessage({ text, isCut, uiConfig }: TextMessageProps) {
  // A link to a person that is cut off cannot be replaced with a name.
  const parts = textParts(isCut ? text.replace(/nostr:\S*$/, '') : text);
  const last = parts.at(-1);
  // A link that is cut off would lead elsewhere.
  if (isCut && last?.kind === 'link') parts.splice(-1, 1, { kind: 'plain', text: last.text });
  return (
    <div className={styles.text}>
      {parts.map((part, index) => (
        <Fragment key={index}>{draw(part, uiConfig)}</Fragment>
      ))}
      {isCut && <ReadMore />}
    </div>
  );
}

function draw(part: TextPart, uiConfig: ChatUIConfig) {
  const { codeBlockBuilder, mentionBuilder, onLinkTap, opensNostrLink } = uiConfig;
  if (part.kind === 'plain') return part.text;
  if (part.kind === 'code') return codeBlockBuilder(part.text);
  const { text, url } = part;
  if (/^nostr:/i.test(url)) {
    const mention = mentionBuilder(url);
    if (mention || !opensNostrLink(url)) return mention ?? text;
  }
  return (
    <a
      href={url}
      dir="ltr"
      draggable={false}
      onClick={(event) => {
        event.preventDefault();
        event.stopPropagation();
        onLinkTap(url);
      }}
    >
      {text}
    </a>
  );
}

/** The button after a text that is cut off. It needs no `onClick`: a tap on it is also one on the bubble. */
function ReadMore() {
  const text = useText();
  return (
    <>
      …{' '}
      <button type="button" className={styles.more}>
        {text('vl_chat.more')}
      </button>
    </>
  );
}
