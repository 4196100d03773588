import { expect, test } from 'vitest';
import { plainName } from './plainName.ts';

test.each([
  ['Ann\nleft the group\u0007', 'Ann left the group'],
  ['\u202eevE\u202c \u2067Lee\u2069\u200f', 'evE Lee'],
  ['می\u200cنا', 'می\u200cنا'],
  ['👩\u200d🚀', '👩\u200d🚀'],
  ['山田　太郎', '山田　太郎'],
  ['  Ada Lind ', 'Ada Lind'],
  ['.', '.'],
  ['👩'.repeat(101), '👩'.repeat(100)],
  [`B${'\u0301'.repeat(90)}en`, `B${'\u0301'.repeat(8)}en`],
  ['ကြွှုံ့', 'ကြွှုံ့'],
])('%j is shown as %j', (name, shown) => {
  expect(plainName(name)).toBe(shown);
});

test.each([
  ['blanks', ' \u00a0\u3000\n'],
  ['a space without width', '\u200b'],
  ['the filler of Korean keyboards', '\u3164'],
  ['a braille letter without dots', '\u2800'],
  ['an accent on nothing', '\u0301'],
  ['a change of direction', '\u202e'],
])('%s is no name', (_, text) => {
  expect(plainName(text)).toBe('');
});
