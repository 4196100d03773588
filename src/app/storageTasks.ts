import { openCircleStorage } from '../chatcore/common/database/CircleStorage.ts';
import { byReference } from '../platform/remote.ts';
import type { SqlStore, Table } from '../platform/SqlStore.ts';

export type StorageTasks = ReturnType<typeof storageTasks>;

/** What the storage worker does for the main thread. Databases stay with it: the other side gets stand-ins. */
export function storageTasks(databases: Promise<SqlStore>) {
  return {
    openDatabase: async (name: string, keyHex: string, tables: Table[]) =>
      byReference(await (await databases).open(name, keyHex, tables)),
    openStorage: async (name: string, keyHex: string, tables: Table[]) =>
      byReference(await openCircleStorage(await databases, name, keyHex, tables)),
  };
}
