import './theme.css';
import { expect, test } from 'vitest';
import { ColorToken } from './ColorToken.ts';
import { ThemeColor } from './ThemeColor.ts';

const place = document.body.appendChild(document.createElement('div'));

function shown(color: string): string {
  place.style.backgroundColor = '';
  place.style.backgroundColor = color;
  return getComputedStyle(place).backgroundColor;
}

test.each([
  ['light', 'rgb(164, 132, 255)', 'rgb(202, 183, 255)', 'rgb(254, 247, 255)'],
  ['dark', 'rgb(126, 81, 255)', 'rgb(88, 30, 255)', 'rgb(20, 18, 24)'],
])('every colour has a value in the %s theme', (theme, sovna, secondarySovna, surface) => {
  document.documentElement.dataset.theme = theme;
  for (const [name, color] of Object.entries({ ...ColorToken, ...ThemeColor })) {
    expect(shown(color), name).toMatch(/^rgb\(/);
  }
  expect(shown(ColorToken.sovna)).toBe(sovna);
  expect(shown(ColorToken.secondarySovna)).toBe(secondarySovna);
  expect(shown(ColorToken.surface)).toBe(surface);
  expect(shown(ColorToken.onSurfaceSovna)).toBe('rgb(164, 132, 255)');
});
