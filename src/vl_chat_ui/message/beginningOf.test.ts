import { expect, test } from 'vitest';
import { beginningOf } from './beginningOf.ts';

test.each([
  ['a short text', 'Hello\n\nBob', 'Hello\n\nBob'],
  ['a long one', 'a'.repeat(9000), 'a'.repeat(4000)],
  ['one that is cut in the middle of an emoji', `a${'👋'.repeat(3000)}`, `a${'👋'.repeat(1999)}`],
  ['thousands of empty lines', `Hello${'\n'.repeat(3000)}Bob`, 'Hello'],
  ['many lines', '1\n'.repeat(200), '1\n'.repeat(100).trim()],
])('%s', (_, text, beginning) => {
  expect(beginningOf(text)).toBe(beginning);
});
