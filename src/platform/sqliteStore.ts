import init, { type Database, type SAHPoolUtil, type Sqlite3Static } from '@evolu/sqlite-wasm';
import {
  type SqlRow,
  type SqlStore,
  type SqlValue,
  type Write,
  WrongKeyError,
} from './SqlStore.ts';

const FILES_PER_DATABASE = 4;

/** In a worker: files in the origin-private file system under `directory`. In Node: files in the process's memory. */
export async function sqliteStore(directory: string): Promise<SqlStore> {
  const sqlite = await startEngine();
  const pool = globalThis.navigator?.storage ? await openFilePool(sqlite, directory) : undefined;
  return new SqliteStore(sqlite, pool);
}

async function startEngine(): Promise<Sqlite3Static> {
  // By default the engine prints the text of failed statements, which may hold private data.
  Object.assign(globalThis, { sqlite3ApiConfig: { warn: () => {} } });
  return init();
}

async function openFilePool(sqlite: Sqlite3Static, directory: string): Promise<SAHPoolUtil> {
  // A failed start is remembered otherwise, and every later try fails too (the published types lack this option).
  const tryAgain = { forceReinitIfPreviouslyFailed: true };
  const pool = await sqlite.installOpfsSAHPoolVfs({ directory, initialCapacity: 8, ...tryAgain });
  letJournalsRollBack(sqlite, pool);
  return pool;
}

class SqliteStore implements SqlStore {
  private readonly databases = new Map<string, Database>();
  private readonly namesInMemory = new Set<string>();

  constructor(
    private readonly sqlite: Sqlite3Static,
    private readonly pool: SAHPoolUtil | undefined,
  ) {}

  async open(name: string, keyHex: string, schema: string[]): Promise<void> {
    if (!/^[0-9a-f]{64}$/.test(keyHex)) {
      throw new Error('A database key has 64 lower-case hex digits'); // an empty key would mean: no encryption
    }
    // The pool cannot make new files in the middle of a statement.
    await this.pool?.reserveMinimumCapacity(this.pool.getFileCount() + FILES_PER_DATABASE);
    if (this.databases.has(name)) return; // nothing waits from here on: who opens at the same time shares it
    const vfs = this.pool ? `multipleciphers-${this.pool.vfsName}` : 'multipleciphers-unix-none';
    const database = new this.sqlite.oo1.DB({ filename: `/${name}`, flags: 'c', vfs });
    try {
      this.unlock(database, keyHex);
      this.prepare(database, schema);
    } catch (error) {
      database.close();
      throw this.isWrongKey(error)
        ? new WrongKeyError(`Wrong key or damaged database: ${name}`)
        : error;
    }
    this.databases.set(name, database);
    this.namesInMemory.add(name);
  }

  private unlock(database: Database, keyHex: string): void {
    database.exec("PRAGMA cipher = 'chacha20'");
    // 'raw:' skips password derivation. The function keeps the key out of SQL texts, which may be logged.
    const key = `raw:${keyHex}`;
    const { sqlite3_key } = this.sqlite.capi as unknown as Ciphers;
    database.checkRc(sqlite3_key(database.pointer, key, key.length));
    // Exclusive locking has to be set before the first read, or WAL cannot be switched on.
    database.exec('PRAGMA temp_store = MEMORY; PRAGMA locking_mode = EXCLUSIVE');
    database.exec('SELECT count(*) FROM sqlite_master'); // the first read proves the key
  }

  private prepare(database: Database, schema: string[]): void {
    if (this.pool) database.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL');
    database.transaction('IMMEDIATE', () => {
      for (const statement of schema) database.exec(statement);
    });
  }

  private isWrongKey(error: unknown): boolean {
    return (error as { resultCode?: number }).resultCode === this.sqlite.capi.SQLITE_NOTADB;
  }

  async read(name: string, sql: string, parameters: SqlValue[] = []): Promise<SqlRow[]> {
    return this.opened(name).exec({
      sql,
      bind: parameters.length ? parameters : undefined,
      rowMode: 'object',
      returnValue: 'resultRows',
    }) as SqlRow[];
  }

  async write(name: string, writes: Write[]): Promise<void> {
    const database = this.opened(name);
    database.transaction('IMMEDIATE', () => {
      for (const write of writes) runForEachRow(database, write);
    });
  }

  async close(name: string): Promise<void> {
    this.opened(name).close();
    this.databases.delete(name);
  }

  async list(): Promise<string[]> {
    if (!this.pool) return [...this.namesInMemory];
    const files = this.pool.getFileNames().filter((file) => !/-(journal|wal)$/.test(file));
    return files.map((file) => file.slice(1));
  }

  async remove(name: string): Promise<void> {
    // The pool would allow it, and later writes would vanish without an error.
    if (this.databases.has(name)) throw new Error(`Close the database before removing it: ${name}`);
    for (const suffix of ['-journal', '-wal', '']) this.unlink(`/${name}${suffix}`);
    this.namesInMemory.delete(name);
  }

  private unlink(file: string): void {
    if (this.pool) this.pool.unlink(file);
    else this.sqlite.wasm.xCallWrapped('sqlite3__wasm_vfs_unlink', 'int', ['*', 'string'], 0, file);
  }

  private opened(name: string): Database {
    const database = this.databases.get(name);
    if (!database) throw new Error(`The database is not open: ${name}`);
    return database;
  }
}

function runForEachRow(database: Database, { sql, rows }: Write): void {
  const statement = database.prepare(sql);
  try {
    for (const row of rows) {
      if (row.length) statement.bind(row);
      statement.stepReset();
    }
  } finally {
    statement.finalize();
  }
}

/** What the cipher adds to the engine and the published types don't know. */
interface Ciphers {
  sqlite3_key(database: unknown, key: string, length: number): number;
}

/**
 * The pool answers "another connection is writing" whenever SQLite asks, so SQLite never rolls back the journal
 * that a killed tab left behind, and the file ends up corrupt. A pool has one connection: the right answer is "no".
 * All files of the pool share one method table, so patching it once is enough.
 */
function letJournalsRollBack(sqlite: Sqlite3Static, pool: SAHPoolUtil): void {
  const { capi, wasm } = sqlite;
  const probe = new sqlite.oo1.DB({ filename: '/.probe', flags: 'c', vfs: pool.vfsName });
  const stack = wasm.pstack.pointer;
  try {
    const answer = wasm.pstack.allocPtr() as number;
    const { SQLITE_FCNTL_FILE_POINTER } = capi;
    probe.checkRc(
      capi.sqlite3_file_control(probe.pointer as number, 'main', SQLITE_FCNTL_FILE_POINTER, answer),
    );
    const file = new capi.sqlite3_file(wasm.peekPtr(answer) as number);
    const methods = new capi.sqlite3_io_methods(file.$pMethods);
    const notReserved = (_file: number, isReserved: number) => {
      wasm.poke32(isReserved, 0);
      return 0;
    };
    Object.assign(methods, { $xCheckReservedLock: wasm.installFunction('i(pp)', notReserved) });
  } finally {
    wasm.pstack.restore(stack);
    probe.close();
    pool.unlink('/.probe');
  }
}
