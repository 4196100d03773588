import { comparePlaces, type PlaceInChat } from '../../chatcore/chat/messages/messageOrder.ts';
import type { UIMessage } from '../../vl_chat_ui/models/UIMessage.ts';

/** The part of a conversation that is on the screen, or near it. */
export interface LoadedMessages {
  /** Newest first, as `comparePlaces` says. */
  readonly messages: readonly UIMessage[];
  readonly hasMoreOldMessage: boolean;
  /** There are newer messages than these: then what comes waits in the database, too. */
  readonly hasMoreNewMessage: boolean;
}

type Messages = readonly UIMessage[];

/** Many screens. With more, each new row would take a slow phone longer than the last. */
const MOST = 100;

/**
 * Returns the second in which a message was written: stored messages know no more. One that is just being written comes
 * after all others.
 */
export function secondOf({ remoteId, createdAt }: UIMessage): number {
  return remoteId ? Math.floor(createdAt / 1000) : Infinity;
}

/** Finds a message by either of its ids. */
export function indexOf(messages: Messages, id: string): number {
  return messages.findIndex((message) => message.id === id || message.remoteId === id);
}

/** Adds a message, unless it is there already. Among those with the same place it comes first. */
export function withMessage(messages: Messages, message: UIMessage): Messages {
  if (indexOf(messages, message.remoteId ?? message.id) >= 0) return messages;
  const next = messages.findIndex((other) => compare(other, message) <= 0);
  return messages.toSpliced(next < 0 ? messages.length : next, 0, message);
}

/** Replaces a message. It keeps the id under which the screen knows it, and moves only when its second has changed. */
export function withUpdate(messages: Messages, message: UIMessage, replacedId: string): Messages {
  const index = indexOf(messages, replacedId);
  const before = messages[index];
  if (!before) return messages;
  const after = { ...message, id: before.id };
  if (secondOf(before) === secondOf(after)) return messages.with(index, after);
  return withMessage(messages.toSpliced(index, 1), after);
}

/** Removes a message, also from the answers that quote it. */
export function withoutMessage(messages: Messages, id: string): Messages {
  const index = indexOf(messages, id);
  const left = index < 0 ? messages : messages.toSpliced(index, 1);
  const quotesIt = ({ repliedMessage: quote }: UIMessage) => !!quote && indexOf([quote], id) === 0;
  if (!left.some(quotesIt)) return left;
  return left.map((one) => (quotesIt(one) ? { ...one, repliedMessage: undefined } : one));
}

/** Joins two neighbouring pages. Messages in `known` stay the same objects, so they are not drawn again. */
export function join(newer: Messages, older: Messages, known: Messages): Messages {
  const byId = new Map(known.map((message) => [message.remoteId ?? message.id, message]));
  const all = new Map<string, UIMessage>();
  for (const message of [...newer, ...older]) {
    const id = message.remoteId ?? message.id;
    if (!all.has(id)) all.set(id, byId.get(id) ?? message);
  }
  return [...all.values()].sort((a, b) => compare(b, a));
}

function compare(a: UIMessage, b: UIMessage): number {
  return comparePlaces(placeOf(a), placeOf(b));
}

function placeOf(message: UIMessage): PlaceInChat {
  const { author, roomId, type } = message;
  return { createTime: secondOf(message), type, groupId: roomId, sender: author.id };
}

/**
 * Removes the oldest messages when there are too many. Those of one second stay together, since pages are read by seconds.
 */
export function withoutOldest(loaded: LoadedMessages): LoadedMessages {
  const last = loaded.messages[MOST - 1];
  const messages = last && loaded.messages.filter((one) => secondOf(one) >= secondOf(last));
  if (!messages || messages.length === loaded.messages.length) return loaded;
  return { ...loaded, messages, hasMoreOldMessage: true };
}
