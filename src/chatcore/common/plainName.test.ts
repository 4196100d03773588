import { expect, test } from 'vitest';
import { plainName } from './plainName.ts';

test.each([
  ['Ann\nleft the group\u0007', 'Ann left the group'],
  ['\u202eevE\u202c \u2067Lee\u2069\u200f', 'evE Lee'],
  ['می\u200cنا', 'می\u200cنا'],
  ['👩\u200d🚀', '👩\u200d🚀'],
  ['山田　太郎', '山田　太郎'],
  ['\u0000\u200e', ''],
  ['\u3164 \u200d\u2800', ''],
  ['👩'.repeat(101), '👩'.repeat(100)],
])('%j is shown as %j', (name, shown) => {
  expect(plainName(name)).toBe(shown);
});
