import { expect, test } from 'vitest';
import { memoryPreferences } from '../../tests/support/memoryPreferences.ts';
import { VLCacheManager } from '../vl_cache_manager/VLCacheManager.ts';
import { ThemeManager } from './ThemeManager.ts';

function start(stored: Map<string, string>): ThemeManager {
  return new ThemeManager(new VLCacheManager(memoryPreferences(stored)));
}

test('theme and text size outlive a restart', () => {
  const stored = new Map<string, string>();
  const first = start(stored);
  expect([first.styleNotifier.value, first.textScaleFactorNotifier.value]).toEqual(['system', 1]);
  first.changeTheme('light');
  first.changeTextScale(1.6);
  const second = start(stored);
  expect([second.styleNotifier.value, second.textScaleFactorNotifier.value]).toEqual([
    'light',
    1.6,
  ]);
});

test('a text size that was only tried is gone afterwards', () => {
  const stored = new Map<string, string>();
  const manager = start(stored);
  manager.changeTextScale(1.2);
  manager.tryTextScale(1.6);
  expect(manager.textScaleFactorNotifier.value).toBe(1.6);
  expect(start(stored).textScaleFactorNotifier.value).toBe(1.2);
  manager.endTextScaleTrial();
  expect(manager.textScaleFactorNotifier.value).toBe(1.2);
});

test.each([
  ['themeSetting', '"sepia"', 'dark', 1],
  ['themeSetting', '""', 'system', 1],
  ['themeSetting', 'no JSON', 'system', 1],
  ['APP_FONT_SIZE', '"large"', 'system', 1],
  ['APP_FONT_SIZE', '-1', 'system', 1],
])('a stored %s of %s does not stop the start', (key, text, style, textScale) => {
  const manager = start(new Map([[`#forever#${key}`, text]]));
  expect(manager.styleNotifier.value).toBe(style);
  expect(manager.textScaleFactorNotifier.value).toBe(textScale);
});
