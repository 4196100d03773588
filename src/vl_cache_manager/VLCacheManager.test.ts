import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { memoryPreferences } from '../../tests/support/memoryPreferences.ts';
import { VLCacheManager } from './VLCacheManager.ts';

const DAY = 24 * 60 * 60 * 1000;

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

test('what is saved is there at once and after a restart', async () => {
  const preferences = memoryPreferences();
  const cache = new VLCacheManager(preferences);
  const isSaved = cache.saveForeverData('size', 1.3);
  expect(cache.getForeverData('size', 1)).toBe(1.3);
  expect(await isSaved).toBe(true);
  await cache.saveData('drafts', { ann: 'On my' });
  const restarted = new VLCacheManager(preferences);
  expect(restarted.getForeverData('size', 1)).toBe(1.3);
  expect(restarted.getData('drafts', {})).toEqual({ ann: 'On my' });
});

test('nothing saved forever is the default, nothing saved for a while is nothing', async () => {
  const cache = new VLCacheManager(memoryPreferences());
  await cache.saveForeverData('account', null);
  await cache.saveData('account', null);
  expect(cache.getForeverData('account', 'none')).toBe('none');
  expect(cache.getData('account', 'none')).toBeNull();
});

test('after 70 days without a write a value is gone', async () => {
  const stored = new Map<string, string>();
  const cache = new VLCacheManager(memoryPreferences(stored));
  await cache.saveData('language', 'de');
  vi.advanceTimersByTime(70 * DAY);
  expect(cache.getData('language', 'en')).toBe('de');
  vi.advanceTimersByTime(1);
  expect(cache.getData('language', 'en')).toBe('en');
  expect(stored.size).toBe(0);
});

test.each([
  ['#forever#size', '{"half'],
  ['#forever#size', ''],
  ['vl_super_simplecachesize', '{"half'],
  ['vl_super_simplecachesize', `#${Date.now() + DAY}#{"half`],
])('%s with %j counts as never written', (name, text) => {
  const stored = new Map([[name, text]]);
  const cache = new VLCacheManager(memoryPreferences(stored));
  expect(cache.getForeverData('size', 1)).toBe(1);
  expect(cache.getData('size', 1)).toBe(1);
  expect(stored.get(name)).toBe(text);
});

test('what the device refuses to keep stays readable until the app ends', async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const preferences = memoryPreferences();
  preferences.set = () => Promise.reject(new Error('The disk is full'));
  const cache = new VLCacheManager(preferences);
  expect(await cache.saveForeverData('size', 1.3)).toBe(false);
  expect(cache.getForeverData('size', 1)).toBe(1.3);
  expect(log).toHaveBeenCalledOnce();
  log.mockRestore();
});
