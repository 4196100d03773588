/** Whichever tab holds the lock of this name has the databases. The browser frees it when that tab is closed. */
export const DATABASES_LOCK = 'databases';

export function areDatabasesFree(): Promise<boolean> {
  return navigator.locks.request(DATABASES_LOCK, { ifAvailable: true }, (lock) => lock !== null);
}
