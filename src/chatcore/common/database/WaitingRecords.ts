import type { Write } from '../../../platform/SqlStore.ts';
import { type Fields, put, type RecordType, type RecordWith } from './recordType.ts';

export interface Waiting {
  readonly type: RecordType;
  readonly key: unknown;
  readonly record: RecordWith<Fields>;
  isDone: boolean;
}

/** Saved records that are not on disk yet: of each the newest copy. */
export class WaitingRecords {
  private readonly tables = new Map<string, Map<unknown, Waiting>>();

  add<F extends Fields>(type: RecordType<F>, record: RecordWith<F>): void {
    const values: Record<string, unknown> = record;
    const key = values[type.key] || Symbol('a number of its own');
    const copies = this.tables.get(type.name) ?? new Map<unknown, Waiting>();
    copies.set(key, { type, key, record, isDone: false });
    this.tables.set(type.name, copies);
  }

  /** Whether the SQL names a table for which records wait. */
  concern(sql: string): boolean {
    return [...this.tables.keys()].some((table) => sql.includes(table));
  }

  /** The waiting records of one type, the oldest first. */
  of<F extends Fields>(type: RecordType<F>): RecordWith<F>[] {
    const copies = this.tables.get(type.name)?.values() ?? [];
    return Array.from(copies, ({ record }) => record as RecordWith<F>);
  }

  all(): Waiting[] {
    return [...this.tables.values()].flatMap((copies) => [...copies.values()]);
  }

  /** Removes a record that is done with. A newer copy that was saved meanwhile stays. */
  settle(waiting: Waiting): void {
    const { type, key } = waiting;
    const copies = this.tables.get(type.name);
    waiting.isDone = true;
    if (copies?.get(key) === waiting) copies.delete(key);
    if (!copies?.size) this.tables.delete(type.name);
  }
}

/** Joins the records of each table into one write. */
export function writesOf(records: Waiting[]): Write[] {
  const types = new Set(records.map(({ type }) => type));
  return [...types].map((type) =>
    put(type, ...records.filter((one) => one.type === type).map(({ record }) => record)),
  );
}
