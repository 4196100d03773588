import { expect, test } from 'vitest';
import { isConsistsOfEmojis } from './isConsistsOfEmojis.ts';

test.each([
  ['🎉', true],
  ['👩‍👩‍👧👍🏽🇩🇪4️⃣❤️🕵🏽‍♂️❤️‍🔥🏳️‍🌈', true],
  ['🏴󠁧󠁢󠁳󠁣󠁴󠁿', true],
  ['©️', true],
  ['©', false],
  ['4', false],
  ['🇩', false],
  ['🎉 🎉', false],
  ['🎉\n', false],
  ['🎉!', false],
  ['', false],
  ['👩‍👩‍👧'.repeat(5000), true],
  [`${'🇩🇪'.repeat(5000)}a`, false],
])('%.20s', (text, expected) => {
  expect(isConsistsOfEmojis(text)).toBe(expected);
});

test('every single sign is an emoji where Unicode says so', () => {
  const isEmoji = /^\p{RGI_Emoji}+$/v;
  for (let code = 0; code < 0x1ffff; code++) {
    const sign = String.fromCodePoint(code);
    for (const text of [sign, `${sign}\ufe0f`, `${sign}🏽`]) {
      if (isConsistsOfEmojis(text) !== isEmoji.test(text)) expect.soft(text).toBe('');
    }
  }
});
