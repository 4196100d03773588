import { DBISAR } from '../src/chatcore/common/database/DBISAR.ts';
import { schemaOf } from '../src/chatcore/common/database/recordType.ts';
import { reach } from '../src/platform/threads/remote.ts';
import type { DatabaseTasks } from './databaseWorker.ts';
import { Message } from './Message.ts';

/** Opens the messages as after a start of the app: with a new worker, and nothing in its memory. */
export async function openMessages() {
  const worker = new Worker(new URL('./databaseWorker.ts', import.meta.url), { type: 'module' });
  const tasks = reach<DatabaseTasks>(worker);
  const database = new DBISAR(await tasks.open('messages', 'a1'.repeat(32), [schemaOf(Message)]));
  const close = async () => {
    await database.closeDatabase();
    worker.terminate();
  };
  return { tasks, database, close };
}
