import type { CoreNeeds } from '../chatcore/CoreNeeds.ts';
import type { OpenDatabase } from '../platform/OpenDatabase.ts';
import type { Table } from '../platform/SqlStore.ts';

/** What one client gets from the device it runs on. */
export interface Host extends CoreNeeds {
  /** For what belongs to no circle; otherwise like `openStorage`. */
  openDatabase(name: string, keyHex: string, tables: Table[]): Promise<OpenDatabase>;
}
