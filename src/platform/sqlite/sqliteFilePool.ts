import type { SAHPoolUtil, Sqlite3Static } from '@evolu/sqlite-wasm';
import { sparingFiles } from './sparingFiles.ts';

/**
 * In a private window Chromium forgets all files, open ones too, when nobody has looked into a folder for ten minutes:
 * after the next reload everything would be gone.
 */
const LOOK_EVERY = 4 * 60_000;

/** SQLite's files in the origin-private file system, under `directory`. */
export async function openFilePool(sqlite: Sqlite3Static, directory: string): Promise<SAHPoolUtil> {
  // A failed start is remembered otherwise, and every later try fails too (the published types lack this option).
  const tryAgain = { forceReinitIfPreviouslyFailed: true };
  const pool = await sparingFiles(() =>
    sqlite.installOpfsSAHPoolVfs({ directory, initialCapacity: 8, ...tryAgain }),
  );
  mendAnswers(sqlite, pool);
  setInterval(() => lookInto(directory).catch(console.error), LOOK_EVERY);
  return pool;
}

async function lookInto(directory: string): Promise<void> {
  const root = await navigator.storage.getDirectory();
  await root.getDirectoryHandle(directory.slice(1));
}

/**
 * Two answers of the pool's files to SQLite do harm:
 * - "Another connection is writing", always. So SQLite never rolls back the journal that a killed tab left behind, and
 *   the file ends up corrupt. A pool has one connection: the right answer is "no".
 * - "A cut-off write may destroy what stands next to it", which no file system does any more. SQLite then writes more
 *   after the end of a transaction, and when that fails, a transaction reported as failed is there after a restart.
 *
 * All files of the pool share one method table, so patching it once is enough.
 */
function mendAnswers(sqlite: Sqlite3Static, pool: SAHPoolUtil): void {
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
    const { SQLITE_IOCAP_UNDELETABLE_WHEN_OPEN, SQLITE_IOCAP_POWERSAFE_OVERWRITE } = capi;
    const traits = SQLITE_IOCAP_UNDELETABLE_WHEN_OPEN | SQLITE_IOCAP_POWERSAFE_OVERWRITE;
    Object.assign(methods, {
      $xCheckReservedLock: wasm.installFunction('i(pp)', notReserved),
      $xDeviceCharacteristics: wasm.installFunction('i(p)', () => traits),
    });
  } finally {
    wasm.pstack.restore(stack);
    probe.close();
    pool.unlink('/.probe');
  }
}
