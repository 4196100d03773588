import type { Database } from '@evolu/sqlite-wasm';
import { ClosedError, type OpenDatabase } from './OpenDatabase.ts';
import type { SqlRow, SqlValue, Table, Write } from './SqlStore.ts';

export class SqliteDatabase implements OpenDatabase {
  private readonly listeners: ((tables: string[]) => void)[] = [];
  private connection: Database | undefined;

  constructor(
    connection: Database,
    private readonly forget: () => void,
  ) {
    this.connection = connection;
  }

  /** Adds what is missing of these tables. */
  prepare(tables: Table[]): void {
    const connection = this.stillOpen();
    connection.transaction('IMMEDIATE', () => {
      for (const { name, columns, indexes = [] } of tables) {
        const definitions = Object.entries(columns).map((column) => define(column));
        connection.exec(`CREATE TABLE IF NOT EXISTS ${name} (${definitions})`);
        const known = connection.selectValues('SELECT name FROM pragma_table_info(?)', [name]);
        const missing = Object.entries(columns).filter(([column]) => !known.includes(column));
        for (const column of missing) {
          connection.exec(`ALTER TABLE ${name} ADD COLUMN ${define(column)}`);
        }
        for (const { columns: fields, isUnique } of indexes) {
          const kind = isUnique ? 'UNIQUE INDEX' : 'INDEX';
          const index = [name, ...fields].join('_');
          const quoted = fields.map((field) => `"${field}"`);
          connection.exec(`CREATE ${kind} IF NOT EXISTS ${index} ON ${name} (${quoted})`);
        }
      }
    });
  }

  async read(sql: string, parameters: SqlValue[] = []): Promise<SqlRow[]> {
    return this.stillOpen().exec({
      sql,
      bind: parameters.length ? parameters : undefined,
      rowMode: 'object',
      returnValue: 'resultRows',
    }) as SqlRow[];
  }

  async write(writes: Write[]): Promise<void> {
    const connection = this.stillOpen();
    connection.transaction('IMMEDIATE', () => {
      for (const write of writes) runForEachRow(connection, write);
    });
    const tables = [...new Set(writes.map(({ table }) => table))];
    for (const listener of this.listeners) listener(tables);
  }

  async watch(listener: (tables: string[]) => void): Promise<void> {
    this.stillOpen();
    this.listeners.push(listener);
  }

  async close(): Promise<void> {
    this.stillOpen();
    this.end();
  }

  /** Also for whoever takes over: the holder of this one gets a ClosedError from now on. */
  end(): void {
    this.connection?.close();
    this.connection = undefined;
    this.forget();
  }

  private stillOpen(): Database {
    if (!this.connection) throw new ClosedError('The database has been closed');
    return this.connection;
  }
}

function define([name, definition]: [string, string]): string {
  return `"${name}" ${definition}`;
}

function runForEachRow(connection: Database, { sql, rows }: Write): void {
  const statement = connection.prepare(sql);
  try {
    for (const row of rows) {
      if (row.length) statement.bind(row);
      statement.stepReset();
    }
  } finally {
    statement.finalize();
  }
}
