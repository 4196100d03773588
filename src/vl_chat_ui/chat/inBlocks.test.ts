import { expect, test } from 'vitest';
import { sampleMessage } from './Chat.samples.tsx';
import { calculateChatMessages } from './calculateChatMessages.ts';
import { inBlocks } from './inBlocks.ts';

/** The messages of each block, by the minutes in which they were written. */
function blocksOf(...minutes: number[]) {
  const messages = minutes.map((minute) =>
    sampleMessage('', { id: `${minute}`, createdAt: minute * 60_000 }),
  );
  const blocks = inBlocks(calculateChatMessages(messages.toReversed(), false));
  return blocks.map(([, items]) => items.flatMap((item) => (item.kind === 'date' ? [] : item.id)));
}

test('a row stays in its block when others are loaded before and after it', () => {
  expect(blocksOf(102, 109, 110)).toEqual([['102', '109'], ['110']]);
  expect(blocksOf(99, 101, 102, 109, 110, 111)).toEqual([
    ['99'],
    ['101', '102', '109'],
    ['110', '111'],
  ]);
});

test('the order stays when a clock was ahead', () => {
  expect(blocksOf(100, 165, 101)).toEqual([['100'], ['165', '101']]);
});
