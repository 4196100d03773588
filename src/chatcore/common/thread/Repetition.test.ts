import { expect, onTestFinished, test, vi } from 'vitest';
import { RunningWork } from './RunningWork.ts';

test('what a server does not do is tried again, less and less often', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const work = new RunningWork();
  const tries: number[] = [];
  let isBusy = true;
  const repetition = work.repeating(() => {
    tries.push(performance.now() / 1000);
    if (isBusy) repetition.soon();
  });
  const start = performance.now() / 1000;
  const triedAfter = () => tries.splice(0).map((time) => Math.round(time - start));
  repetition.soon();
  repetition.soon();
  vi.advanceTimersByTime(220_000);
  expect(triedAfter()).toEqual([3, 9, 21, 45, 93, 153, 213]);
  isBusy = false;
  work.hurry(); // the user comes back to the app
  work.hurry();
  expect(triedAfter()).toEqual([220]);

  vi.advanceTimersByTime(40_000);
  repetition.soon();
  vi.advanceTimersByTime(80_000);
  expect(triedAfter()).toEqual([263]);
  repetition.soon();
  await work.end(0);
  vi.advanceTimersByTime(80_000);
  expect(triedAfter()).toEqual([]);
});
