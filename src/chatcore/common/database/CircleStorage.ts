import type { MlsEngine } from '../../../mls/MlsEngine.ts';
import type { OpenDatabase } from '../../../platform/OpenDatabase.ts';
import type { SqlStore, Table } from '../../../platform/SqlStore.ts';

/** What one circle keeps on disk. All of it lives in the storage worker, so that one transaction can span it. */
export interface CircleStorage {
  database: OpenDatabase;
  engine: MlsEngine;
}

export async function openCircleStorage(
  store: SqlStore,
  name: string,
  keyHex: string,
  tables: Table[],
): Promise<CircleStorage> {
  // Large, and not needed before somebody enters a circle.
  const { engineTables, initNostrMls } = await import('../../../mls/worker/initNostrMls.ts');
  const database = await store.open(name, keyHex, [...engineTables, ...tables]);
  try {
    return { database, engine: await initNostrMls(database) };
  } catch (error) {
    await database.close(); // or it could never be removed
    throw error;
  }
}
