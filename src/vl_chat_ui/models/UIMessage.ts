import type { PreviewData } from './PreviewData.ts';
import type { UIUser } from './UIUser.ts';

export const UIMessageStatus = {
  sending: 'sending',
  /** Of the user's own. */
  sent: 'sent',
  /** Of somebody else's. */
  delivered: 'delivered',
  error: 'error',
  /** Delivered, but perhaps not shown over there. */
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
  /** Stays while the message is on the screen, also when it is sent and gets its event's id. */
  readonly id: string;
  /** The stored message's id: none until it is sent. */
  readonly remoteId?: string;
  readonly author: UIUser;
  /** In milliseconds. */
  readonly createdAt: number;
  readonly status?: UIMessageStatus;
  /** What it holds says by itself how far it has got. */
  readonly showsProgress?: boolean;
  readonly isMe: boolean;
  /** The chat's id. */
  readonly roomId: string;
  readonly repliedMessageId?: string;
  /** None when it could not be found. */
  readonly repliedMessage?: UIMessage;
  /** The event it came from or was sent as, in JSON. */
  readonly sourceKey?: string;
  /** In seconds: then it disappears. */
  readonly expiration?: number;
  readonly reactions?: readonly Reaction[];
}

export interface UITextMessage extends AnyMessage {
  readonly type: 'text';
  readonly text: string;
  /** What is behind its first link, where that was looked up. */
  readonly previewData?: PreviewData;
}

/** A card: its content is drawn by whoever shows the chat. */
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

/** A message as the screen shows it. It never changes: `{ ...message, status }` takes its place. */
export type UIMessage = UITextMessage | UICustomMessage | UISystemMessage;
