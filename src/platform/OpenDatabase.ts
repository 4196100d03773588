import type { SqlRow, SqlValue, Write } from './SqlStore.ts';

export interface Query {
  sql: string;
  parameters: SqlValue[];
}

/** After `close` it refuses everything with a ClosedError, also when the same file has been opened again. */
export interface OpenDatabase {
  /** Reads as if `unwritten` were on disk already. */
  read(sql: string, parameters?: SqlValue[], unwritten?: Write[]): Promise<SqlRow[]>;
  /**
   * One transaction: when the promise resolves all of it is on disk; when it rejects, nothing is.
   * Throws DiskFullError, and UnfitError when one of the rows is at fault.
   * `answer` gets what `query` finds before the slow part, the disk: not at all when the rows can't be written.
   */
  write(writes: Write[], query?: Query, answer?: (found: SqlRow[]) => void): Promise<void>;
  /** `listener` gets the names of the tables of each transaction, once it is on disk. */
  watch(listener: (tables: string[]) => void): Promise<void>;
  close(): Promise<void>;
}

/** The database is closed. The caller still works for a circle that the user has left. */
export class ClosedError extends Error {
  override name = 'ClosedError';
}
