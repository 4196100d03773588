import { DiskFullError, UnfitError, WrongKeyError } from '../SqlStore.ts';

/** https://sqlite.org/rescode.html: the lowest byte says what kind of fault it is. */
const SQLITE_ERROR = 1;
const SQLITE_IOERR = 10;
const SQLITE_FULL = 13;
const SQLITE_TOOBIG = 18;
const SQLITE_CONSTRAINT = 19;
const SQLITE_MISMATCH = 20;
const SQLITE_RANGE = 25;
const SQLITE_NOTADB = 26;

/** Returns the same error under a name, for callers that can do something about it. */
export function named(error: unknown): unknown {
  const { resultCode = 0, name, message } = error as Error & { resultCode?: number };
  if (name === 'QuotaExceededError') return new DiskFullError(); // the browser makes no new file
  switch (resultCode & 0xff) {
    case SQLITE_NOTADB:
      return new WrongKeyError('The key does not fit this database, or it is damaged.');
    case SQLITE_IOERR:
    case SQLITE_FULL:
      return new DiskFullError();
    case SQLITE_ERROR:
    case SQLITE_TOOBIG:
    case SQLITE_CONSTRAINT:
    case SQLITE_MISMATCH:
    case SQLITE_RANGE:
      return new UnfitError(message);
    default:
      return error;
  }
}
