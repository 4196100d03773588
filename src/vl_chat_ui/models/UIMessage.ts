import type { PreviewData } from './PreviewData.ts';
import type { UIUser } from './UIUser.ts';

export const UIMessageStatus = {
  sending: 'sending',
  /** For the user's own messages. */
  sent: 'sent',
  /** For messages of others. */
  delivered: 'delivered',
  error: 'error',
  /** Delivered, but perhaps not shown on the other device. */
  warning: 'warning',
} as const;
export type UIMessageStatus = (typeof UIMessageStatus)[keyof typeof UIMessageStatus];

/** All who answered a message with the same sign. */
export interface Reaction {
  readonly content: string;
  /** The public keys of those who have reacted. */
  readonly authors: readonly string[];
}

interface AnyMessage {
  /** Stays the same while the message is on the screen, also when it is sent and gets its event's id. */
  readonly id: string;
  /** The stored message's id. Missing until it is sent. */
  readonly remoteId?: string;
  readonly author: UIUser;
  /** In milliseconds. */
  readonly createdAt: number;
  readonly status?: UIMessageStatus;
  /** Whether the content itself shows how much of it is sent. */
  readonly showsProgress?: boolean;
  readonly isMe: boolean;
  /** The chat's id. */
  readonly roomId: string;
  readonly repliedMessageId?: string;
  /** Missing if it could not be found. */
  readonly repliedMessage?: UIMessage;
  /** The event of the message, in JSON. */
  readonly sourceKey?: string;
  /** When the message disappears, in seconds. */
  readonly expiration?: number;
  readonly reactions?: readonly Reaction[];
}

export interface UITextMessage extends AnyMessage {
  readonly type: 'text';
  readonly text: string;
  /** A preview of its first link, if there is one. */
  readonly previewData?: PreviewData;
}

/** A card, whose content `ChatUIConfig` draws. */
export interface UICustomMessage extends AnyMessage {
  readonly type: 'custom';
  readonly metadata: Readonly<Record<string, unknown>>;
  readonly viewWithoutBubble?: boolean;
}

/** A notice between the messages. */
export interface UISystemMessage extends AnyMessage {
  readonly type: 'system';
  readonly metadata: Readonly<Record<string, unknown>>;
}

/** A message as the screen shows it. The object never changes: it is replaced, as with `{ ...message, status }`. */
export type UIMessage = UITextMessage | UICustomMessage | UISystemMessage;
