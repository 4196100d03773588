import { expect, test } from 'vitest';
import { directionOf } from './directionOf.ts';

test.each([
  ['Hello مرحبا', 'ltr'],
  ['مرحبا Ann', 'rtl'],
  ['😀 12:30, «שלום»', 'rtl'],
  ['(你好)', 'ltr'],
  ['  12 😀!\n', undefined],
])('%j runs %s', (text, direction) => {
  expect(directionOf(text)).toBe(direction);
});
