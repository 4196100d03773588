import { type OlderTable, selectOlder } from '../../chatcore/common/database/selectOlder.ts';
import { olderTables } from '../../chatcore/olderTables.ts';
import type { OpenDatabase } from '../../platform/OpenDatabase.ts';
import { consequencesOf } from './consequencesOf.ts';

/**
 * Turns what earlier versions have stored into records. Each table goes in the transaction that moves its rows, and
 * stays for the next time when that fails.
 */
export async function moveOlderTables(database: OpenDatabase, me: string): Promise<void> {
  for (const table of olderTables) {
    try {
      await moveTable(database, table, me);
    } catch (error) {
      console.error(`The older table ${table.name} could not be moved:`, error);
    }
  }
}

async function moveTable(database: OpenDatabase, table: OlderTable, me: string): Promise<void> {
  const { name, record } = table;
  const columns = await database.read('SELECT name FROM pragma_table_info(?)', [name]);
  if (!columns.length) return;
  const select = selectOlder(
    table,
    columns.map((column) => String(column.name)),
  );
  const fields = Object.keys(record.fields).map((field) => `"${field}"`);
  const insertion = `INSERT OR IGNORE INTO ${record.name} (${fields}) ${select}`;
  const [newest] = await database.read(`SELECT max(id) AS id FROM ${record.name}`);
  const consequence = consequencesOf[name]?.({ me, select, last: Number(newest?.id) });
  await database.write([
    { table: record.name, sql: insertion, rows: [[]] },
    ...(consequence ? [consequence] : []),
    { table: name, sql: `DROP TABLE "${name}"`, rows: [[]] },
  ]);
}
