import type { Plugin } from 'vite';

/** Leaves out a worker that SQLite brings and the app never starts: 190 kB less to fetch and to store. */
export function smallSqlite(): Plugin {
  return {
    name: 'small-sqlite',
    load: (id) => (id.endsWith('/sqlite3-worker1-promiser.mjs') ? 'export {};' : undefined),
  };
}
