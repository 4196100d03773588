import { expect, test } from 'vitest';
import { isConsistsOfEmojis } from './isConsistsOfEmojis.ts';

test.each([
  ['🎉', true],
  ['👩‍👩‍👧👍🏽🇩🇪4️⃣❤️', true],
  ['🏴󠁧󠁢󠁳󠁣󠁴󠁿', true],
  ['©️', true],
  ['©', false],
  ['4', false],
  ['🎉 🎉', false],
  ['🎉\n', false],
  ['🎉!', false],
  ['', false],
  ['👩‍👩‍👧'.repeat(5000), true],
  [`${'🇩🇪'.repeat(5000)}a`, false],
])('%.20s', (text, expected) => {
  expect(isConsistsOfEmojis(text)).toBe(expected);
});
