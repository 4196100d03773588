import { expect, test } from 'vitest';
import { nextTask } from '../../platform/threads/nextTask.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { Downloads } from './Downloads.ts';

test('what is only near the screen gives way to what is on it, and comes afterwards', async () => {
  const downloads = new Downloads();
  const isSeen = new ValueNotifier(false);
  const begun: string[] = [];
  const arrivals = new Map<string, () => void>();
  const fetch = (name: string, isSeen = new ValueNotifier(true)) => {
    const download = (signal: AbortSignal) =>
      new Promise<Blob>((arrive, fail) => {
        begun.push(name);
        arrivals.set(name, () => arrive(new Blob([name])));
        signal.addEventListener('abort', () => fail(signal.reason));
      });
    return downloads.fetch(name, download, { signal: new AbortController().signal, isSeen });
  };
  const files = [fetch('near', isSeen), ...['1', '2', '3', '4', '5'].map((name) => fetch(name))];
  await nextTask();
  expect(begun.splice(0)).toEqual(['near', '1', '2', '3', '5']);
  for (const name of ['1', '2']) arrivals.get(name)?.();
  await nextTask();
  expect(begun).toEqual(['4', 'near']);
  for (const arrive of arrivals.values()) arrive();
  const texts = await Promise.all(files.map(async (file) => (await file).text()));
  expect(texts).toEqual(['near', '1', '2', '3', '4', '5']);
});
