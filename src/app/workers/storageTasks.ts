import { openCircleStorage } from '../../chatcore/common/database/CircleStorage.ts';
import type { SqlStore, Table } from '../../platform/SqlStore.ts';
import { byReference } from '../../platform/threads/remote.ts';

export type StorageTasks = ReturnType<typeof storageTasks>;

/** What the storage worker does for the main thread. Databases stay with it: the other side gets stand-ins. */
export function storageTasks(databases: () => Promise<SqlStore>) {
  return {
    open: async (name: string, keyHex: string, tables: Table[]) =>
      byReference(await (await databases()).open(name, keyHex, tables)),
    list: async () => (await databases()).list(),
    remove: async (name: string) => (await databases()).remove(name),
    openStorage: async (name: string, keyHex: string, tables: Table[]) =>
      byReference(await openCircleStorage(await databases(), name, keyHex, tables)),
  } satisfies SqlStore & Record<string, unknown>;
}
