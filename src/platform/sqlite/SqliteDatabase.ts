import type { Database } from '@evolu/sqlite-wasm';
import { ClosedError, type OpenDatabase, type Query } from '../OpenDatabase.ts';
import { DiskFullError, type SqlRow, type SqlValue, type Table, type Write } from '../SqlStore.ts';
import { named } from './sqliteErrors.ts';

export class SqliteDatabase implements OpenDatabase {
  private readonly listeners: ((tables: string[]) => void)[] = [];
  private connection: Database | undefined;

  constructor(
    connection: Database,
    private readonly forget: () => void,
  ) {
    this.connection = connection;
  }

  /** Creates these tables, or adds the columns and indexes that they lack. */
  prepare(tables: Table[]): void {
    const connection = this.stillOpen();
    transaction(connection, 'COMMIT', () => {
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

  async read(sql: string, parameters: SqlValue[] = [], unwritten: Write[] = []): Promise<SqlRow[]> {
    const connection = this.stillOpen();
    const query = { sql, parameters };
    if (!unwritten.length) return select(connection, query);
    connection.exec('PRAGMA cache_spill = OFF'); // or a large change would reach the disk before its end
    try {
      return transaction(connection, 'ROLLBACK', () => {
        for (const write of unwritten) runForEachRow(connection, write);
        return select(connection, query);
      });
    } finally {
      connection.exec('PRAGMA cache_spill = ON');
    }
  }

  async write(writes: Write[], query?: Query, answer?: (found: SqlRow[]) => void): Promise<void> {
    const connection = this.stillOpen();
    const run = () =>
      transaction(connection, 'COMMIT', () => {
        for (const write of writes) runForEachRow(connection, write);
        if (query) answer?.(select(connection, query));
      });
    try {
      run();
    } catch (error) {
      if (!(error instanceof DiskFullError) || !emptyLog(connection)) throw error;
      run();
    }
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

  /** Closes the database, also when somebody else opens it: its holder gets a ClosedError from now on. */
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

function transaction<Result>(
  connection: Database,
  end: 'COMMIT' | 'ROLLBACK',
  run: () => Result,
): Result {
  connection.exec('BEGIN IMMEDIATE');
  try {
    const result = run();
    connection.exec(end);
    return result;
  } catch (error) {
    try {
      connection.exec('ROLLBACK');
    } catch {
      // With a full disk SQLite has done it already.
    }
    throw named(error);
  }
}

/**
 * Makes room on a full device. SQLite writes everything into a log first, which grows. Once all of it has been copied
 * into the database, the next writes use the log's space again. So a full device still takes changes, such as a key
 * that has to go. Returns whether there is room now.
 */
function emptyLog(connection: Database): boolean {
  try {
    return connection.selectValue('PRAGMA wal_checkpoint(RESTART)') === 0;
  } catch {
    return false;
  }
}

function select(connection: Database, { sql, parameters }: Query): SqlRow[] {
  return connection.exec({
    sql,
    bind: parameters.length ? parameters : undefined,
    rowMode: 'object',
    returnValue: 'resultRows',
  }) as SqlRow[];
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
