import { expect, onTestFinished, test, vi } from 'vitest';
import { browserHost } from './browserHost.ts';

/** They end with the test, or nobody else here gets the databases. */
function watchWorkers(): Worker[] {
  const workers: Worker[] = [];
  vi.stubGlobal(
    'Worker',
    class extends Worker {
      constructor(...values: ConstructorParameters<typeof Worker>) {
        super(...values);
        workers.push(this);
      }
    },
  );
  onTestFinished(() => {
    vi.unstubAllGlobals();
    for (const worker of workers) worker.terminate();
  });
  return workers;
}

test('an open database goes on when its worker has broken down', async () => {
  const workers = watchWorkers();
  const { storage } = browserHost();
  const word = { name: 'word', columns: { text: 'TEXT' } };
  const database = await storage.open('words', 'a1'.repeat(32), [word]);
  const add = (text: string) =>
    database.write([{ table: 'word', sql: 'INSERT INTO word VALUES (?)', rows: [[text]] }]);
  await add('before');
  workers[0]?.dispatchEvent(new Event('error'));
  await add('after');
  expect(await database.read('SELECT text FROM word')).toEqual([
    { text: 'before' },
    { text: 'after' },
  ]);
  await database.close();
});

test('who finds the databases in use gets them once the other tab is closed', async () => {
  watchWorkers();
  const { storage } = browserHost();
  let closeOtherTab = () => {};
  const otherTab = new Promise<void>((resolve) => {
    closeOtherTab = resolve;
  });
  const inUse = new Promise<void>((resolve) => {
    navigator.locks.request('databases', () => {
      resolve();
      return otherTab;
    });
  });
  await inUse;
  await expect(storage.list()).rejects.toThrow('another tab');
  closeOtherTab();
  expect(await storage.list()).toBeInstanceOf(Array);
});
