import type { Plugin } from 'vite';

/** SQLite brings a worker of its own, which nobody here starts. Without it there is 190 kB less to fetch and to store. */
export function smallSqlite(): Plugin {
  return {
    name: 'small-sqlite',
    load: (id) => (id.endsWith('/sqlite3-worker1-promiser.mjs') ? 'export {};' : undefined),
  };
}
