import type { SqlRow, SqlStore, SqlValue, Write } from './SqlStore.ts';

/** After `close` it refuses everything, also when the same file has been opened again. */
export class OpenDatabase {
  private isOpen = true;

  /** Creates it when it is not there. `schema` holds CREATE … IF NOT EXISTS statements. */
  static async open(
    store: SqlStore,
    name: string,
    keyHex: string,
    schema: string[],
  ): Promise<OpenDatabase> {
    await store.open(name, keyHex, schema);
    return new OpenDatabase(store, name);
  }

  private constructor(
    private readonly store: SqlStore,
    private readonly name: string,
  ) {}

  async read(sql: string, parameters?: SqlValue[]): Promise<SqlRow[]> {
    this.refuseWhenClosed();
    return this.store.read(this.name, sql, parameters);
  }

  /** One transaction: when the promise resolves all of it is on disk; when it rejects, nothing is. */
  async write(writes: Write[]): Promise<void> {
    this.refuseWhenClosed();
    return this.store.write(this.name, writes);
  }

  async close(): Promise<void> {
    this.refuseWhenClosed();
    this.isOpen = false;
    return this.store.close(this.name);
  }

  private refuseWhenClosed(): void {
    if (!this.isOpen) throw new ClosedError('The database has been closed');
  }
}

/** Somebody still works for a circle that the user has left. */
export class ClosedError extends Error {
  override name = 'ClosedError';
}
