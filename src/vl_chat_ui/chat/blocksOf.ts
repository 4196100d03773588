import type { ChatListItem } from './calculateChatMessages.ts';

/** In milliseconds. */
const SPAN = 10 * 60_000;

/**
 * Returns the rows in blocks of ten minutes, oldest first. Blocks are numbered by their time, so a row keeps its block
 * when others are loaded.
 */
export function blocksOf(items: readonly ChatListItem[]): [number, ChatListItem[]][] {
  const blocks = new Map<number, ChatListItem[]>();
  let span = 0;
  for (const item of items) {
    const time = item.kind === 'date' ? item.time : item.message.createdAt;
    // Rows stay in their order, also after a message from a phone whose clock is ahead.
    span = Math.max(span, Math.floor(time / SPAN));
    const block = blocks.get(span);
    if (block) block.push(item);
    else blocks.set(span, [item]);
  }
  return [...blocks];
}
