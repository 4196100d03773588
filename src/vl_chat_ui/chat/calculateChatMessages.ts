import type { UIMessage } from '../models/UIMessage.ts';

const MINUTE = 60_000;
const LONG_GAP = 15 * MINUTE;

export type ChatListItem =
  | { readonly kind: 'date'; readonly id: string; readonly time: number }
  | {
      readonly kind: 'message';
      readonly id: string;
      readonly message: UIMessage;
      readonly showName: boolean;
    };

/** Returns the rows of a conversation, oldest first, for its messages, newest first. */
export function calculateChatMessages(
  messages: readonly UIMessage[],
  showAuthorNames: boolean,
): ChatListItem[] {
  const items: ChatListItem[] = [];
  let previous: UIMessage | undefined;
  let isNameDue = false;
  for (const message of messages.toReversed()) {
    const { id, createdAt, isMe } = message;
    if (!previous || isLaterTime(previous.createdAt, createdAt)) {
      items.push({ kind: 'date', id: `time of ${id}`, time: createdAt });
    }
    isNameDue ||= !isMe && !isSameGroup(previous, message);
    // Only texts have room for a name, so it stands above the first text.
    const takesName: boolean = isNameDue && message.type === 'text';
    const showName = showAuthorNames && takesName && !isMe;
    items.push({ kind: 'message', id, message, showName });
    isNameDue &&= !takesName;
    previous = message;
  }
  return items;
}

function isLaterTime(before: number, after: number): boolean {
  return after - before >= LONG_GAP || new Date(before).getDate() !== new Date(after).getDate();
}

function isSameGroup(previous: UIMessage | undefined, { author, createdAt }: UIMessage): boolean {
  return previous?.author.id === author.id && createdAt - previous.createdAt <= MINUTE;
}
