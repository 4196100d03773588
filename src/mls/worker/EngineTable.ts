import type { OpenDatabase } from '../../platform/OpenDatabase.ts';
import type { Table, Write } from '../../platform/SqlStore.ts';

const TABLE = 'mls_state';

/** The engine's state: keys and values, inside the caller's own database. */
export class EngineTable {
  static readonly schema: Table = {
    name: TABLE,
    columns: { key: 'TEXT PRIMARY KEY', value: 'BLOB NOT NULL' },
  };

  constructor(private readonly database: OpenDatabase) {}

  async get(key: string): Promise<Uint8Array | undefined> {
    const sql = `SELECT value FROM ${TABLE} WHERE key = ?`;
    const [row] = await this.database.read(sql, [key]);
    return row?.value as Uint8Array | undefined;
  }

  /** Writes everything in one transaction. */
  async write(writes: Write[]): Promise<void> {
    if (writes.some(({ rows }) => rows.length)) await this.database.write(writes);
  }

  put(...entries: [key: string, value: Uint8Array][]): Write {
    const sql = `INSERT OR REPLACE INTO ${TABLE} (key, value) VALUES (?, ?)`;
    return { table: TABLE, sql, rows: entries };
  }

  remove(...keys: string[]): Write {
    const sql = `DELETE FROM ${TABLE} WHERE key = ?`;
    return { table: TABLE, sql, rows: keys.map((key) => [key]) };
  }
}
