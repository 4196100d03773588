import { expect, test, vi } from 'vitest';
import { WorkerThread } from './WorkerThread.ts';

interface Counter {
  next(): Promise<number>;
  never(): Promise<void>;
  watch(listener: (count: number) => void): Promise<void>;
  close(): Promise<void>;
}

interface Tasks {
  add(a: number, b: number): Promise<number>;
  openCounter(): Promise<Counter>;
  breakDown(): Promise<void>;
}

const { href } = new URL('./remote.ts', import.meta.url);
const WORKING = `
  import { byReference, offer } from '${href}';
  let count = 0;
  let tell = () => {};
  const counter = {
    next() {
      count++;
      tell(count);
      return count;
    },
    never: () => new Promise(() => {}),
    watch(listener) { tell = listener; },
    close() {},
  };
  offer({
    add: (a, b) => a + b,
    openCounter: () => byReference(counter),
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

test('who waits for a worker that breaks down is told, and its objects are opened again', async () => {
  const { tasks } = thread(WORKING, WORKING);
  const counter = await tasks.openCounter();
  const closed = await tasks.openCounter();
  const listener = vi.fn();
  await counter.watch(listener);
  expect(await counter.next()).toBe(1);
  await closed.close();

  const waiting = [tasks.breakDown(), counter.never()];
  for (const { reason } of (await Promise.allSettled(waiting)) as PromiseRejectedResult[]) {
    expect(reason.name).toBe('LostWorkerError');
  }
  expect(await counter.next()).toBe(1);
  await expect.poll(() => listener).toHaveBeenCalledTimes(2);
  await expect(closed.next()).rejects.toThrow('broke down');
});

test('a worker that has had nothing to do for a while ends, and the next call finds another', async () => {
  const file = URL.createObjectURL(new Blob([WORKING], { type: 'text/javascript' }));
  const start = vi.fn(() => new Worker(file, { type: 'module' }));
  const { tasks } = new WorkerThread<Tasks>(start, 100);
  await Promise.all([tasks.add(1, 2), tasks.add(3, 4)]);
  expect(start).toHaveBeenCalledTimes(1);
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(await tasks.add(1, 2)).toBe(3);
  expect(start).toHaveBeenCalledTimes(2);
});
