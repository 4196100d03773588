import type { SecureStore } from '../../platform/SecureStore.ts';

export type SecretTasks = ReturnType<typeof secretTasks>;

/** Keeps secrets in a worker: each takes several steps, and the main thread is busy while the app starts. */
export function secretTasks(store: SecureStore) {
  return {
    getSecret: (name: string) => store.get(name),
    setSecret: (name: string, value: string) => store.set(name, value),
    removeSecret: (name: string) => store.remove(name),
  };
}
