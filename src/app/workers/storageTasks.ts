import { openCircleStorage } from '../../chatcore/common/database/CircleStorage.ts';
import { ownerOf } from '../../chatcore/common/database/getDatabaseName.ts';
import type { OpenDatabase } from '../../platform/OpenDatabase.ts';
import type { SqlStore, Table } from '../../platform/SqlStore.ts';
import { byReference } from '../../platform/threads/remote.ts';

/** Today's tables have another ending. `ZapsDB` stays: it only holds what payment services once said of themselves. */
const FIND_OLDER_TABLE = `SELECT name FROM sqlite_master
  WHERE type = 'table' AND name GLOB '*DB' AND name <> 'ZapsDB' LIMIT 1`;

export type StorageTasks = ReturnType<typeof storageTasks>;

/** What the storage worker does for the main thread. Databases stay with it: the other side gets stand-ins. */
export function storageTasks(databases: () => Promise<SqlStore>) {
  return {
    open: async (name: string, keyHex: string, tables: Table[]) =>
      byReference(await (await databases()).open(name, keyHex, tables)),
    list: async () => (await databases()).list(),
    remove: async (name: string) => (await databases()).remove(name),
    openStorage: async (name: string, keyHex: string, tables: Table[]) => {
      const storage = await openCircleStorage(await databases(), name, keyHex, tables);
      await moveWhatIsOlder(storage.database, ownerOf(name)).catch(console.error);
      return byReference(storage);
    },
  } satisfies SqlStore & Record<string, unknown>;
}

async function moveWhatIsOlder(database: OpenDatabase, me: string): Promise<void> {
  const [table] = await database.read(FIND_OLDER_TABLE);
  if (!table) return;
  const { moveOlderTables } = await import('./moveOlderTables.ts');
  await moveOlderTables(database, me);
}
