import init, { type Database, type SAHPoolUtil, type Sqlite3Static } from '@evolu/sqlite-wasm';
import type { OpenDatabase } from '../OpenDatabase.ts';
import { type SqlStore, type Table, WrongKeyError } from '../SqlStore.ts';
import { SqliteDatabase } from './SqliteDatabase.ts';
import { named } from './sqliteErrors.ts';
import { openFilePool } from './sqliteFilePool.ts';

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

class SqliteStore implements SqlStore {
  private readonly opened = new Map<string, { keyHex: string; database: SqliteDatabase }>();
  private readonly namesInMemory = new Set<string>();

  constructor(
    private readonly sqlite: Sqlite3Static,
    private readonly pool: SAHPoolUtil | undefined,
  ) {}

  async open(name: string, keyHex: string, tables: Table[]): Promise<OpenDatabase> {
    if (!/^[0-9a-f]{64}$/.test(keyHex)) {
      throw new Error('A database key has 64 lower-case hex digits'); // an empty key would mean: no encryption
    }
    await this.reserveFiles(name);
    // There is no `await` from here on: when two callers open it at the same time, the later one gets it.
    const earlier = this.opened.get(name);
    if (earlier && earlier.keyHex !== keyHex) {
      throw new WrongKeyError('The key does not fit this database.');
    }
    earlier?.database.end();
    const connection = this.connect(name, keyHex);
    const database = new SqliteDatabase(connection, () => this.opened.delete(name));
    this.opened.set(name, { keyHex, database });
    this.namesInMemory.add(name);
    try {
      database.prepare(tables);
    } catch (error) {
      database.end();
      throw error;
    }
    return database;
  }

  /**
   * Makes files in advance, since the pool can't do it in the middle of a statement. On a full device the existing ones
   * have to do.
   */
  private async reserveFiles(name: string): Promise<void> {
    try {
      await this.pool?.reserveMinimumCapacity(this.pool.getFileCount() + FILES_PER_DATABASE);
    } catch (error) {
      if (!(await this.list()).includes(name)) throw named(error);
    }
  }

  private connect(name: string, keyHex: string): Database {
    const vfs = this.pool ? `multipleciphers-${this.pool.vfsName}` : 'multipleciphers-unix-none';
    const connection = new this.sqlite.oo1.DB({ filename: `/${name}`, flags: 'c', vfs });
    try {
      this.unlock(connection, keyHex);
      if (this.pool) connection.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL');
      connection.exec('PRAGMA cache_size = -16000'); // kilobytes
      return connection;
    } catch (error) {
      connection.close();
      throw named(error);
    }
  }

  private unlock(connection: Database, keyHex: string): void {
    connection.exec("PRAGMA cipher = 'chacha20'");
    // 'raw:' skips password derivation. The function keeps the key out of SQL texts, which may be logged.
    const key = `raw:${keyHex}`;
    const { sqlite3_key } = this.sqlite.capi as unknown as Ciphers;
    connection.checkRc(sqlite3_key(connection.pointer, key, key.length));
    // Exclusive locking has to be set before the first read, or WAL cannot be switched on.
    connection.exec('PRAGMA temp_store = MEMORY; PRAGMA locking_mode = EXCLUSIVE');
    connection.exec('SELECT count(*) FROM sqlite_master'); // the first read proves the key
  }

  async list(): Promise<string[]> {
    if (!this.pool) return [...this.namesInMemory];
    const files = this.pool.getFileNames().filter((file) => !/-(journal|wal)$/.test(file));
    return files.map((file) => file.slice(1));
  }

  async remove(name: string): Promise<void> {
    // The pool would allow it, and later writes would vanish without an error.
    if (this.opened.has(name)) throw new Error(`Close the database before removing it: ${name}`);
    for (const suffix of ['-journal', '-wal', '']) this.unlink(`/${name}${suffix}`);
    this.namesInMemory.delete(name);
  }

  private unlink(file: string): void {
    if (this.pool) this.pool.unlink(file);
    else this.sqlite.wasm.xCallWrapped('sqlite3__wasm_vfs_unlink', 'int', ['*', 'string'], 0, file);
  }
}

/** What the cipher adds to the engine and the published types don't know. */
interface Ciphers {
  sqlite3_key(database: unknown, key: string, length: number): number;
}
