import type { NostrTasks } from '../nostr/NostrTasks.ts';
import { offer } from '../platform/remote.ts';

// Loaded by the first call: a worker that imports WebAssembly at once would miss what is sent to it meanwhile.
const load = () => import('../nostr/worker/tasks.ts');

offer(
  new Proxy({} as NostrTasks, {
    get:
      (_, name) =>
      async (...values: unknown[]) =>
        Reflect.apply(Reflect.get((await load()).tasks, name), undefined, values),
  }),
);
