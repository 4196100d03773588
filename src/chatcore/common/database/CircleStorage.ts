import type { OpenDatabase } from '../../../platform/OpenDatabase.ts';
import type { SqlStore, Table } from '../../../platform/SqlStore.ts';

/** What one circle keeps on disk. All of it lives in the storage worker, so that one transaction can span it. */
export interface CircleStorage {
  database: OpenDatabase;
}

export async function openCircleStorage(
  store: SqlStore,
  name: string,
  keyHex: string,
  tables: Table[],
): Promise<CircleStorage> {
  return { database: await store.open(name, keyHex, tables) };
}
