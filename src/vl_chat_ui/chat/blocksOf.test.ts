import { expect, test } from 'vitest';
import { blocksOf } from './blocksOf.ts';
import { sampleMessage } from './Chat.samples.tsx';
import { calculateChatMessages } from './calculateChatMessages.ts';

/** Returns the blocks of messages that were written in these minutes. */
function writtenAt(...minutes: number[]) {
  const messages = minutes.map((minute) =>
    sampleMessage('', { id: `${minute}`, createdAt: minute * 60_000 }),
  );
  const blocks = blocksOf(calculateChatMessages(messages.toReversed(), false));
  return blocks.map(([, items]) => items.flatMap((item) => (item.kind === 'date' ? [] : item.id)));
}

test('a row stays in its block when others are loaded before and after it', () => {
  expect(writtenAt(102, 109, 110)).toEqual([['102', '109'], ['110']]);
  expect(writtenAt(99, 101, 102, 109, 110, 111)).toEqual([
    ['99'],
    ['101', '102', '109'],
    ['110', '111'],
  ]);
});

test('the order stays when a clock was ahead', () => {
  expect(writtenAt(100, 165, 101)).toEqual([['100'], ['165', '101']]);
});
