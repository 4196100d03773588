/*
 * Fills an encrypted database with 10,000 texts of 200 characters, then times opening and closing
 * it.
 */
import type { Host } from '../src/app/Host.ts';
import { medianTime } from './timing.ts';

const MESSAGES = 10_000;
const message = { name: 'message', columns: { id: 'INTEGER PRIMARY KEY', text: 'TEXT' } };

export async function openDatabase(host: Host): Promise<string[]> {
  const open = () => host.storage.open('bench', 'a1'.repeat(32), [message]);
  const database = await open();
  const rows = Array.from({ length: MESSAGES }, () => ['x'.repeat(200)]);
  await database.write([{ table: 'message', sql: 'INSERT INTO message (text) VALUES (?)', rows }]);
  await database.close();

  // Each run closes what it opened, so the next one does not find the database still open.
  const time = await medianTime(async () => (await open()).close());
  return [`open and close an encrypted database: ${time.toFixed(1)} ms`];
}
