import type { NostrTasks } from '../../nostr/NostrTasks.ts';
import { offer } from '../../platform/threads/remote.ts';

// With an `import` above, which waits for WebAssembly, this worker would miss what is sent to it meanwhile.
const loading = import('../../nostr/worker/tasks.ts');
loading.catch(reportError); // ends this worker, so that the next call finds a new one

offer(
  new Proxy({} as NostrTasks, {
    get:
      (_, name) =>
      async (...values: unknown[]) =>
        Reflect.apply(Reflect.get((await loading).tasks, name), undefined, values),
  }),
);
