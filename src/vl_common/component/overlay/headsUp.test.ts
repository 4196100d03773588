import { expect, test, vi } from 'vitest';
import { CommonToast } from './CommonToast.ts';
import { Overlays } from './Overlays.ts';
import { VLLoading } from './VLLoading.ts';

test('a toast goes by itself when it can have been read, and leaves what came after it', () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const overlays = new Overlays();
  const shown = () => overlays.headsUp.value?.text;

  CommonToast.show(overlays, 'Copied');
  vi.advanceTimersByTime(1999);
  const long = 'x'.repeat(100);
  CommonToast.show(overlays, long);
  vi.advanceTimersByTime(5999);
  expect(shown()).toBe(long);
  vi.advanceTimersByTime(1);
  expect(shown()).toBeUndefined();
  vi.useRealTimers();
});

test('the loading sign stands as long as the work, and is gone before anybody hears of it', async () => {
  const overlays = new Overlays();
  const shown = () => overlays.headsUp.value;
  const result = await VLLoading.during(
    overlays,
    async () => {
      expect(shown()).toEqual({ kind: 'loading', text: 'Joining…' });
      return 'joined';
    },
    'Joining…',
  );
  expect([result, shown()]).toEqual(['joined', undefined]);

  const work = VLLoading.during(overlays, async () => {
    throw new Error('Nobody answers');
  });
  const answer = work.catch((error: Error) => [error.message, shown()]);
  expect(await answer).toEqual(['Nobody answers', undefined]);
});

test('work that ends leaves the toast that took the place of its sign', async () => {
  const overlays = new Overlays();
  await VLLoading.during(overlays, async () => CommonToast.show(overlays, 'Half of it is there'));
  expect(overlays.headsUp.value?.kind).toBe('toast');
});

test('taps are held once more when short work ends, and never for people who had to wait', async () => {
  vi.useFakeTimers({ toFake: ['performance'] });
  const overlays = new Overlays();
  const held: number[] = [];
  for (const duration of [1000, 2000]) {
    const leave = overlays.heldTaps.subscribe(() => held.push(duration));
    await VLLoading.during(overlays, async () => void vi.advanceTimersByTime(duration));
    leave();
  }
  vi.useRealTimers();
  expect(held).toEqual([1000, 1000, 2000]);
});
