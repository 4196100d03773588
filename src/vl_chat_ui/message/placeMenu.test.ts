import { expect, test } from 'vitest';
import { placeMenu } from './placeMenu.ts';

const screen = { width: 400, height: 800, top: 20, bottom: 750 };
const menu = { width: 100, height: 90 };

test.for([
  ['with room above, also when there is some below', { top: 200, height: 50 }, 100, true],
  ['near the top of the screen', { top: 60, height: 50 }, 120, false],
  ['high, and begins on the screen', { top: 60, height: 650 }, 100, false],
  ['high, and ends on the screen', { top: -200, height: 800 }, 470, true],
  ['higher than the screen', { top: -200, height: 1200 }, 300, true],
] as const)('a menu for something %s', ([, { top, height }, expected, isAbove]) => {
  const anchor = { left: 150, width: 100, top, height };
  expect(placeMenu({ anchor, menu, screen })).toEqual({ left: 150, top: expected, isAbove });
});

test.for([
  [0, 0],
  [380, 300],
])('a menu stays on the screen when its anchor is %i from the left', ([left = 0, expected]) => {
  const anchor = { left, width: 20, top: 300, height: 20 };
  expect(placeMenu({ anchor, menu, screen }).left).toBe(expected);
});
