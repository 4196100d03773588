import type { SecureStore } from '../../platform/SecureStore.ts';

export type SecretTasks = ReturnType<typeof secretTasks>;

/** Several steps lead to each secret. At the start, when they are needed most, the main thread has no time for them. */
export function secretTasks(store: SecureStore) {
  return {
    getSecret: (name: string) => store.get(name),
    setSecret: (name: string, value: string) => store.set(name, value),
    removeSecret: (name: string) => store.remove(name),
  };
}
