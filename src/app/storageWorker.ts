import { offer } from '../platform/remote.ts';
import { InUseError, type SqlStore } from '../platform/SqlStore.ts';
import { sqliteStore } from '../platform/sqliteStore.ts';
import { storageTasks } from './storageTasks.ts';

/** A page that was just left or reloaded still holds the files for a moment. */
const PATIENCE = 2000;

const databases = openDatabases();
databases.catch(() => {}); // each call reports it

offer(storageTasks(databases));

/** The browser frees the lock, and the files with it, when this worker ends for any reason. */
function openDatabases(): Promise<SqlStore> {
  return new Promise((resolve, reject) => {
    const signal = AbortSignal.timeout(PATIENCE);
    const holdLock = () => {
      resolve(sqliteStore('/databases'));
      return new Promise(() => {});
    };
    navigator.locks
      .request('databases', { signal }, holdLock)
      .catch(() =>
        reject(new InUseError('Sovna is open in another tab. Go on there, or close it.')),
      );
  });
}
