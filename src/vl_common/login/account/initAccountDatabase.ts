import { CircleISAR } from '../../../chatcore/circle/CircleISAR.ts';
import { DBISAR } from '../../../chatcore/common/database/DBISAR.ts';
import { schemaOf } from '../../../chatcore/common/database/recordType.ts';
import type { SqlStore } from '../../../platform/SqlStore.ts';
import { AccountDataISAR } from './AccountDataISAR.ts';
import type { DBKeyManager } from './DBKeyManager.ts';

export function getAccountDatabaseName(publicKey: string): string {
  return `account_${publicKey}`;
}

/** Opens the database for what belongs to no single circle. It stays open beside that of the circle. */
export async function initAccountDatabase(
  databases: Pick<SqlStore, 'open'>,
  keys: Pick<DBKeyManager, 'getKey'>,
  publicKey: string,
): Promise<DBISAR> {
  const tables = [schemaOf(AccountDataISAR), schemaOf(CircleISAR)];
  const name = getAccountDatabaseName(publicKey);
  const database = await databases.open(name, await keys.getKey(), tables);
  // Moves each change from the log into the database at once, so that a full device has room for the next one. Without
  // that a logout could not delete the key there.
  await database.read('PRAGMA wal_autocheckpoint = 1');
  return new DBISAR(database);
}
