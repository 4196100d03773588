import { expect, test } from 'vitest';
import { WorkerThread } from './WorkerThread.ts';

interface Tasks {
  add(a: number, b: number): Promise<number>;
  openCounter(): Promise<{ next(): Promise<number>; never(): Promise<void> }>;
  breakDown(): Promise<void>;
}

const { href } = new URL('./remote.ts', import.meta.url);
const WORKING = `
  import { byReference, offer } from '${href}';
  let count = 0;
  offer({
    add: (a, b) => a + b,
    openCounter: () => byReference({ next: () => ++count, never: () => new Promise(() => {}) }),
    breakDown: () => new Promise(() => setTimeout(() => nobodyKnowsThis)),
  });`;

/** Workers with these files, one after the other. */
function thread(...files: string[]): WorkerThread<Tasks> {
  return new WorkerThread(() => {
    const file = new Blob([files.shift() ?? ''], { type: 'text/javascript' });
    return new Worker(URL.createObjectURL(file), { type: 'module' });
  });
}

test.for([
  ['is not there', `import '${location.origin}/no-such-file.js'`],
  ['cannot be read', 'this is no program'],
  ['misses a part', `import('${location.origin}/no-such-file.js').catch(reportError)`],
])(
  'a worker whose file %s tells its callers, and the next call finds another',
  async ([, file = '']) => {
    const { tasks } = thread(file, WORKING);
    await expect(tasks.add(1, 2)).rejects.toThrow('broke down');
    expect(await tasks.add(1, 2)).toBe(3);
  },
);

test('who waits for a worker that breaks down, or for an object in it, is told', async () => {
  const { tasks } = thread(WORKING, WORKING);
  const counter = await tasks.openCounter();
  expect(await counter.next()).toBe(1);
  const waiting = [tasks.breakDown(), counter.never()];
  for (const { reason } of (await Promise.allSettled(waiting)) as PromiseRejectedResult[]) {
    expect(reason.name).toBe('LostWorkerError');
  }
  await expect(counter.next()).rejects.toThrow('broke down');
  expect(await (await tasks.openCounter()).next()).toBe(1);
});
