import type { NostrTasks } from '../nostr/NostrTasks.ts';
import { reach } from '../platform/remote.ts';
import type { Host } from './Host.ts';
import type { StorageTasks } from './storageTasks.ts';

/** Answers from workers, so that the main thread is free to draw. */
export function browserHost(): Host {
  // The bundler finds a worker only when it is written exactly like this.
  const storage = new Worker(new URL('./storageWorker.ts', import.meta.url), { type: 'module' });
  const events = new Worker(new URL('./eventWorker.ts', import.meta.url), { type: 'module' });
  const { openDatabase, openStorage } = reach<StorageTasks>(storage);
  return {
    openDatabase,
    openStorage,
    nostr: reach<NostrTasks>(events),
    openSocket: async (url) => new WebSocket(url),
    httpFetch: (url, request) => fetch(url, request),
  };
}
