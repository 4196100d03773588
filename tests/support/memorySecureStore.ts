import type { SecureStore } from '../../src/platform/SecureStore.ts';

export function memorySecureStore(entries = new Map<string, string>()): SecureStore {
  return {
    get: async (name) => entries.get(name),
    set: async (name, value) => void entries.set(name, value),
    remove: async (name) => void entries.delete(name),
  };
}
