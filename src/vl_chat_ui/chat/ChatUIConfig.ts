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
  /** What is drawn in the place of a text that is nothing but a link to a person. Nothing for any other text. */
  cardBuilder: (text: string) => ReactNode;
  /** Below the text with the link. */
  linkPreviewBuilder: (preview: PreviewData) => ReactNode;
  /** The whole row; nothing for a notice that says nothing. */
  systemMessageBuilder: (message: UISystemMessage) => ReactNode;
  codeBlockBuilder: (codeText: string) => ReactNode;
  /** The name of a person whom a text links to with `nostr:`. Nothing for any other link, and for a damaged one. */
  mentionBuilder: (url: string) => ReactNode;

  /** For a text this means: show all of it. Only a card, and one that its bubble cuts, can be tapped. */
  onMessageTap: (message: UIMessage) => void;
  onMessageStatusTap: (message: UIMessage) => void;
  /** Without it nobody can answer a single message. */
  onSwipeToReply?: ((message: UIMessage) => void) | undefined;
  /** `https:`, `http:`, `mailto:` or `nostr:`. */
  onLinkTap: (url: string) => void;
  /** A link with `nostr:` that nothing can open is drawn as text. */
  opensNostrLink: (url: string) => boolean;
}
