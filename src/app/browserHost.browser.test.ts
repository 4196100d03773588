import { expect, onTestFinished, test, vi } from 'vitest';
import { browserHost } from './browserHost.ts';

test('an open database goes on when its worker has broken down', async () => {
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
    for (const worker of workers) worker.terminate(); // or nobody else here gets the databases
  });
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
