import type { ChatListItem } from './calculateChatMessages.ts';

/** In milliseconds. */
const SPAN = 10 * 60_000;

/**
 * The rows of each ten minutes, oldest first, with a number that stays: so a row keeps its block, whatever is loaded
 * around it.
 */
export function blocksOf(items: readonly ChatListItem[]): [number, ChatListItem[]][] {
  const blocks = new Map<number, ChatListItem[]>();
  let span = 0;
  for (const item of items) {
    const time = item.kind === 'date' ? item.time : item.message.createdAt;
    // What is just being written comes last, also after a message from a clock that is ahead.
    span = Math.max(span, Math.floor(time / SPAN));
    const block = blocks.get(span);
    if (block) block.push(item);
    else blocks.set(span, [item]);
  }
  return [...blocks];
}
