/*
 * Compares the app's first opening of a database that holds older messages with a single statement
 * that copies them. `withOlderMessages` prepares a new database for each measurement, because
 * either way of moving changes its contents. Each round divides the two durations, and the middle
 * of five ratios is reported.
 */
import type { Host } from '../src/app/Host.ts';
import { schemaOf } from '../src/chatcore/common/database/recordType.ts';
import { coreSchema } from '../src/chatcore/coreSchema.ts';
import { ChatSessionModelISAR } from '../src/vl_common/hub/ChatSessionModelISAR.ts';
import { addOlderMessages, createOlder } from '../tests/support/olderDatabase.ts';
import { DATABASE_KEY } from './enterCircle.ts';
import { middleOf, time } from './timing.ts';

const MESSAGES = 100_000;
const CHATS = 100;
const ROUNDS = 5;
const tables = [...coreSchema, schemaOf(ChatSessionModelISAR)];

/** What the first start after an earlier version takes, beside one statement that copies the same messages. */
export async function moveMessages({ storage }: Host): Promise<string[]> {
  const ratios: number[] = [];
  while (ratios.length < ROUNDS) {
    const bare = await withOlderMessages(storage, async (name) => {
      // Opens with an empty list of tables and before the clock starts, so that the copy alone is
      // timed.
      const database = await storage.open(name, DATABASE_KEY, []);
      const duration = await time(() => database.write([copyMessages]));
      await database.close();
      return duration;
    });
    const moving = await withOlderMessages(storage, async (name) => {
      // Here the opening itself is timed, since it is called with the app's tables and does the
      // moving.
      const start = performance.now();
      const { database } = await storage.openStorage(name, DATABASE_KEY, tables);
      const duration = performance.now() - start;
      await database.close();
      return duration;
    });
    ratios.push(moving / bare);
  }
  const times = middleOf(ratios).toFixed(2);
  return [`move 100,000 messages of an earlier version: ${times} times the bare statement`];
}

async function withOlderMessages(
  storage: Host['storage'],
  measure: (name: string) => Promise<number>,
): Promise<number> {
  const name = `user-${crypto.randomUUID()}`;
  const database = await storage.open(name, DATABASE_KEY, tables);
  await database.write([createOlder('MessageDB'), addOlderMessages(MESSAGES, CHATS)]);
  // Closed before measuring, so that `measure` opens the database itself, as a start of the app
  // does.
  await database.close();
  const duration = await measure(name);
  await storage.remove(name);
  return duration;
}

/**
 * Used for both the target and the source, so the values cannot end up in the wrong columns.
 */
const columns = `messageId, sender, receiver, groupId, kind, tags, content, createTime, read, replyId,
  decryptContent, type, status, plaintEvent, chatType`;
const copyMessages = {
  table: 'MessageDBISAR',
  sql: `INSERT INTO MessageDBISAR (${columns}) SELECT ${columns} FROM MessageDB`,
  rows: [[]],
};
