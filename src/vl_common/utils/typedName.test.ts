import { expect, test } from 'vitest';
import { typedName } from './typedName.ts';

test.each([
  ['  Ada Lind ', 'Ada Lind'],
  ['ヨーコ', 'ヨーコ'],
  ['👩‍👩‍👧', '👩‍👩‍👧'],
  ['.', '.'],
  ['👍'.repeat(101), '👍'.repeat(100)],
])('%s is a name', (text, name) => {
  expect(typedName(text)).toBe(name);
});

test.each([
  ['blanks', ' \u00a0\u3000\n'],
  ['a space without width', '\u200b'],
  ['the filler of Korean keyboards', '\u3164'],
  ['a braille letter without dots', '\u2800'],
  ['an accent on nothing', '\u0301'],
  ['a change of direction', '\u202e'],
])('%s is none', (_, text) => {
  expect(typedName(text)).toBe('');
});
