import type { OpenDatabase } from '../../platform/OpenDatabase.ts';
import type { MlsEngine } from '../MlsEngine.ts';
import { changeOperations } from './changeOperations.ts';
import { EngineTable } from './EngineTable.ts';
import { groupOperations } from './groupOperations.ts';
import { KeyPackages } from './KeyPackages.ts';
import { keyPackageOperations } from './keyPackageOperations.ts';
import { messageOperations } from './messageOperations.ts';
import { OpenGroups } from './OpenGroups.ts';
import { StagedMessages } from './StagedMessages.ts';
import { loadSuite } from './suite.ts';

export const engineTables = [EngineTable.schema, StagedMessages.schema];

/**
 * Starts the engine on a database with the `engineTables`. There must be only one for each database: two would use the
 * same key for different messages.
 */
export async function initNostrMls(database: OpenDatabase): Promise<MlsEngine> {
  const suite = await loadSuite();
  const table = new EngineTable(database);
  const parts = {
    suite,
    table,
    keyPackages: new KeyPackages(table, suite),
    groups: new OpenGroups(table),
    staged: new StagedMessages(database),
  };
  return {
    ...keyPackageOperations(parts),
    ...groupOperations(parts),
    ...changeOperations(parts),
    ...messageOperations(parts),
  };
}
