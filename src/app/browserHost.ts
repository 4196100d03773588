import type { NostrTasks } from '../nostr/NostrTasks.ts';
import { WorkerThread } from '../platform/WorkerThread.ts';
import type { Host } from './Host.ts';
import type { StorageTasks } from './storageTasks.ts';

/** Answers from workers, so that the main thread is free to draw. */
export function browserHost(): Host {
  // The bundler finds a worker only when it is written exactly like this.
  const storage = new WorkerThread<StorageTasks>(
    () => new Worker(new URL('./storageWorker.ts', import.meta.url), { type: 'module' }),
  );
  const events = new WorkerThread<NostrTasks>(
    () => new Worker(new URL('./eventWorker.ts', import.meta.url), { type: 'module' }),
  );
  return {
    nostr: events.tasks,
    storage: storage.tasks,
    connections: {
      openSocket: (url) => new WebSocket(url),
      httpFetch: (url, request) => fetch(url, request),
    },
  };
}
