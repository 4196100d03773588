import type { Host } from '../src/app/Host.ts';
import { medianTime } from './timing.ts';

const MESSAGES = 10_000;

export async function openDatabase(host: Host): Promise<string[]> {
  const open = () =>
    host.openDatabase('bench', 'a1'.repeat(32), [
      'CREATE TABLE IF NOT EXISTS message (id INTEGER PRIMARY KEY, text TEXT)',
    ]);
  const database = await open();
  const rows = Array.from({ length: MESSAGES }, () => ['x'.repeat(200)]);
  await database.write([{ sql: 'INSERT INTO message (text) VALUES (?)', rows }]);
  await database.close();

  const time = await medianTime(async () => (await open()).close());
  return [`open and close an encrypted database: ${time.toFixed(1)} ms`];
}
