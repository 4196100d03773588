/*
 * Opens a database inside a worker and lets the thread that started the worker call it through
 * `offer`. `open` has to come first, because it sets the `database` that `replaceMessages` writes
 * to.
 */
import { put, remove } from '../src/chatcore/common/database/recordType.ts';
import type { OpenDatabase } from '../src/platform/OpenDatabase.ts';
import type { Table } from '../src/platform/SqlStore.ts';
import { sqliteStore } from '../src/platform/sqlite/sqliteStore.ts';
import { byReference, offer } from '../src/platform/threads/remote.ts';
import { Message, messages } from './Message.ts';

const store = sqliteStore('/bench');
/**
 * Built once, when the worker loads, so making 10,000 messages is not part of a timed write.
 */
const values = put(Message, ...messages(10_000));
let database: OpenDatabase;

const tasks = {
  async open(name: string, keyHex: string, tables: Table[]): Promise<OpenDatabase> {
    database = await (await store).open(name, keyHex, tables);
    return byReference(database);
  },
  /** Runs the bare statement, on values that are ready in memory. */
  replaceMessages: () => database.write([remove(Message, ''), values]),
};

export type DatabaseTasks = typeof tasks;

offer(tasks);
