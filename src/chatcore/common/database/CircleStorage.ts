import type { MlsEngine } from '../../../mls/MlsEngine.ts';
import type { OpenDatabase } from '../../../platform/OpenDatabase.ts';
import type { SqlStore, Table } from '../../../platform/SqlStore.ts';

/** What one circle keeps on disk. All of it lives in the storage worker, so that one transaction can span it. */
export interface CircleStorage {
  database: OpenDatabase;
  engine: MlsEngine;
}

type Engine = typeof import('../../../mls/worker/initNostrMls.ts');

let engine: Promise<Engine> | undefined;

/**
 * Loads the group engine, which is large and not needed before somebody enters a circle. Nobody else may import it: it
 * waits for WebAssembly, and Safari answers a second import at once, with a module that has not run yet.
 */
export function loadEngine(): Promise<Engine> {
  engine ??= import('../../../mls/worker/initNostrMls.ts').catch((error) => {
    engine = undefined; // there may be a network the next time
    throw error;
  });
  return engine;
}

export async function openCircleStorage(
  store: SqlStore,
  name: string,
  keyHex: string,
  tables: Table[],
): Promise<CircleStorage> {
  const { engineTables, initNostrMls } = await loadEngine();
  const database = await store.open(name, keyHex, [...engineTables, ...tables]);
  try {
    return { database, engine: await initNostrMls(database) };
  } catch (error) {
    await database.close(); // or it could never be removed
    throw error;
  }
}
