import { openCircleStorage } from '../chatcore/common/database/CircleStorage.ts';
import { OpenDatabase } from '../platform/OpenDatabase.ts';
import { byReference } from '../platform/remote.ts';
import type { SqlStore } from '../platform/SqlStore.ts';

export type StorageTasks = ReturnType<typeof storageTasks>;

/** What the storage worker does for the main thread. Databases stay with it: the other side gets stand-ins. */
export function storageTasks(databases: Promise<SqlStore>) {
  return {
    openDatabase: async (name: string, keyHex: string, schema: string[]) =>
      byReference(await OpenDatabase.open(await databases, name, keyHex, schema)),
    openStorage: async (name: string, keyHex: string, schema: string[]) =>
      byReference(await openCircleStorage(await databases, name, keyHex, schema)),
  };
}
