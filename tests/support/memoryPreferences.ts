import type { Preferences } from '../../src/platform/Preferences.ts';

/** Two of them over one map are the same device before and after a restart. */
export function memoryPreferences(stored = new Map<string, string>()): Preferences {
  return {
    get: (name) => stored.get(name),
    set: async (name, value) => void stored.set(name, value),
    remove: async (name) => void stored.delete(name),
  };
}
