import { expect, test } from 'vitest';
import { shorten } from './shorten.ts';

test.each([
  ['Ann', 'Ann'],
  ['👩👩👩', '👩👩👩'],
  ['Anna', 'Ann…'],
  ['👩👩👩👩', '👩👩👩…'],
])('of %j three characters are %j', (text, shown) => {
  expect(shorten(text, 3)).toBe(shown);
});
