import type { ReactNode } from 'react';
import type { PreviewData } from '../models/PreviewData.ts';
import type { UICustomMessage, UIMessage, UISystemMessage } from '../models/UIMessage.ts';

/**
 * What a chat cannot draw or do by itself. Made once for a page: with a new one all rows are drawn again.
 */
export interface ChatUIConfig {
  /** 40 wide: `Adapt.px(40)`. */
  avatarBuilder: (message: UIMessage) => ReactNode;
  /** The bubble inside the menu that a long press opens. */
  contextMenuBuilder: (message: UIMessage, bubble: ReactNode) => ReactNode;
  /** The quoted message, above the answer. */
  repliedMessageBuilder: (message: UIMessage) => ReactNode;
  customMessageBuilder: (message: UICustomMessage) => ReactNode;
  /** Returns what replaces a text that is only a link to a person, and nothing for any other text. */
  cardBuilder: (text: string) => ReactNode;
  /** Is shown below the text with the link. */
  linkPreviewBuilder: (preview: PreviewData) => ReactNode;
  /** Returns the whole row, or nothing for a notice without a text. */
  systemMessageBuilder: (message: UISystemMessage) => ReactNode;
  codeBlockBuilder: (codeText: string) => ReactNode;
  /** Returns the name of the person to whom a link with `nostr:` leads, and nothing for any other link. */
  mentionBuilder: (url: string) => ReactNode;

  /** Only cards and shortened texts can be tapped. For a text it means that people want to read all of it. */
  onMessageTap: (message: UIMessage) => void;
  onMessageStatusTap: (message: UIMessage) => void;
  /** Without it a swipe does nothing. */
  onSwipeToReply?: ((message: UIMessage) => void) | undefined;
  /** `https:`, `http:`, `mailto:` or `nostr:`. */
  onLinkTap: (url: string) => void;
  /** A link with `nostr:` that nothing can open is drawn as text. */
  opensNostrLink: (url: string) => boolean;
}
