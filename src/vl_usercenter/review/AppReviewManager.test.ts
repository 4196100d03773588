import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { memoryPreferences } from '../../../tests/support/memoryPreferences.ts';
import type { AppStore } from '../../platform/AppStore.ts';
import { AppReviewManager } from './AppReviewManager.ts';

const DAY = 24 * 60 * 60 * 1000;

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

/** A phone whose store does as it is told. */
function newPhone() {
  const store = {
    isReviewAvailable: vi.fn(async () => true),
    requestReview: vi.fn(async () => {}),
    openListing: vi.fn(async () => true),
  } satisfies AppStore;
  const preferences = memoryPreferences();
  const open = () => new AppReviewManager(store, preferences);
  return {
    store,
    review: () => open().onProfileUpdated(),
    async startOften(times: number) {
      for (let i = 0; i < times; i++) await open().prepare();
    },
  };
}

/** When people may be asked for the first time. */
async function wellKnownPhone() {
  const phone = newPhone();
  await phone.startOften(10);
  vi.advanceTimersByTime(8 * DAY);
  return phone;
}

test('people are asked at the tenth start, eight days on, and then left alone for a season', async () => {
  const { store, review, startOften } = newPhone();
  await startOften(9);
  expect(await review()).toBe('unavailable'); // too early
  vi.advanceTimersByTime(8 * DAY);
  expect(await review()).toBe('unavailable'); // too few starts
  await startOften(1);
  expect(await review()).toBe('prompted');
  expect(await review()).toBe('unavailable');
  await startOften(10);
  expect(await review()).toBe('unavailable');
  vi.advanceTimersByTime(91 * DAY);
  expect(await review()).toBe('prompted');
  expect(store.requestReview).toHaveBeenCalledTimes(2);
  expect(store.openListing).not.toHaveBeenCalled();
});

test('a store that cannot ask opens its page, once and for all', async () => {
  const { store, review, startOften } = await wellKnownPhone();
  store.isReviewAvailable.mockResolvedValue(false);
  expect(await review()).toBe('openedStoreListing');
  vi.advanceTimersByTime(1000 * DAY);
  await startOften(100);
  expect(await review()).toBe('unavailable');
});

test('when the store fails altogether the next occasion counts', async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const { store, review } = await wellKnownPhone();
  store.isReviewAvailable.mockRejectedValueOnce(new Error('No store'));
  store.openListing.mockResolvedValueOnce(false);
  expect(await review()).toBe('error');
  expect(await review()).toBe('prompted');
  log.mockRestore();
});

test('a store that never answers is not asked again', async () => {
  const { store, review } = await wellKnownPhone();
  store.requestReview.mockReturnValue(new Promise(() => {}));
  void review();
  await vi.waitFor(() => expect(store.requestReview).toHaveBeenCalled());
  expect(await review()).toBe('unavailable');
});
