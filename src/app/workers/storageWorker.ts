import { loadEngine } from '../../chatcore/common/database/CircleStorage.ts';
import { BrowserSecureStore } from '../../platform/browser/BrowserSecureStore.ts';
import { InUseError, type SqlStore } from '../../platform/SqlStore.ts';
import { sqliteStore } from '../../platform/sqlite/sqliteStore.ts';
import { offer } from '../../platform/threads/remote.ts';
import { DATABASES_LOCK } from './databasesLock.ts';
import { secretTasks } from './secretTasks.ts';
import { storageTasks } from './storageTasks.ts';

/** A page that was just left still holds the files for a moment, and a tab that sleeps takes longer to give way. */
const PATIENCE = 4000;

let databases: Promise<SqlStore> | undefined;

offer({
  ...storageTasks(() => {
    databases ??= openDatabases().catch((error) => {
      databases = undefined; // the other tab may be closed when somebody tries again
      throw error;
    });
    return databases;
  }),
  ...secretTasks(new BrowserSecureStore()),
});

/** The browser frees the lock, and the files with it, when this worker ends for any reason. */
function openDatabases(): Promise<SqlStore> {
  return new Promise((resolve, reject) => {
    const signal = AbortSignal.timeout(PATIENCE);
    const holdLock = async () => {
      const store = sqliteStore('/databases');
      resolve(store);
      await store;
      loadEngine().catch(() => {}); // the first circle says what is wrong
      return new Promise(() => {});
    };
    navigator.locks
      .request(DATABASES_LOCK, { signal }, holdLock)
      .catch(() =>
        reject(new InUseError('Sovna is open in another tab. Go on there, or close it.')),
      );
  });
}
