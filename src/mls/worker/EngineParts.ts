import type { CiphersuiteImpl } from 'ts-mls';
import type { EngineTable } from './EngineTable.ts';
import type { KeyPackages } from './KeyPackages.ts';
import type { OpenGroups } from './OpenGroups.ts';
import type { StagedMessages } from './StagedMessages.ts';

/** What the engine's operations share. */
export interface EngineParts {
  readonly suite: CiphersuiteImpl;
  readonly table: EngineTable;
  readonly keyPackages: KeyPackages;
  readonly groups: OpenGroups;
  readonly staged: StagedMessages;
}
