import type { Write } from '../../../platform/SqlStore.ts';
import { inBatches } from '../../../platform/threads/inBatches.ts';
import type { DBISAR } from './DBISAR.ts';
import { type Fields, put, type RecordType, type RecordWith, update } from './recordType.ts';

type Changes<F extends Fields> = Partial<RecordWith<F>>;

interface Step<F extends Fields> {
  key: string;
  /** Returns what takes the place of the newest version. */
  next(newest: RecordWith<F> | undefined): RecordWith<F> | undefined;
}

/**
 * Reads and changes single records by their key, which is a text. Calls of the same moment are handled together.
 * Changes happen one after the other, each to the newest version, and are on disk when their promise resolves.
 */
export class Records<F extends Fields> {
  /** Returns nothing when the record is not stored. */
  readonly get = inBatches((keys: string[]) => this.find(keys));
  private readonly take = inBatches((steps: Step<F>[]) => this.takeAll(steps), { inTurn: true });

  constructor(
    private readonly database: DBISAR,
    private readonly type: RecordType<F>,
  ) {}

  /** Returns the stored records in the order of the keys. */
  async getAll(keys: readonly string[]): Promise<RecordWith<F>[]> {
    const records = await Promise.all(keys.map((key) => this.get(key)));
    return records.filter((record) => record !== undefined);
  }

  /** Returns whether the record is new. A stored record with the same key stays as it is. */
  async add(record: RecordWith<F>): Promise<boolean> {
    let isNew = false;
    const next = (newest?: RecordWith<F>) => {
      isNew = !newest;
      return newest ?? record;
    };
    await this.take({ key: this.keyOf(record), next });
    return isNew;
  }

  /** Returns the changed record, or nothing when it was deleted: a change does not bring it back. */
  change(
    key: string,
    changes: Changes<F> | ((newest: RecordWith<F>) => Changes<F>),
  ): Promise<RecordWith<F> | undefined> {
    const changesOf = typeof changes === 'function' ? changes : () => changes;
    return this.take({ key, next: (newest) => newest && { ...newest, ...changesOf(newest) } });
  }

  private async find(keys: string[]): Promise<(RecordWith<F> | undefined)[]> {
    const isOneOf = `WHERE "${this.type.key}" IN (SELECT value FROM json_each(?))`;
    const found = await this.database.find(this.type, isOneOf, [JSON.stringify(keys)]);
    const records = new Map(found.map((record) => [this.keyOf(record), record]));
    return keys.map((key) => records.get(key));
  }

  private async takeAll(steps: Step<F>[]): Promise<(RecordWith<F> | undefined)[]> {
    const keys = steps.map(({ key }) => key);
    const records = await this.find(keys);
    const stored = new Map(keys.map((key, i) => [key, records[i]]));
    const newest = new Map(stored);
    const answers = steps.map(({ key, next }) => {
      const after = next(newest.get(key));
      newest.set(key, after);
      return after;
    });
    const writes = [...newest].flatMap(([key, after]) =>
      after ? this.writesFor(stored.get(key), after) : [],
    );
    if (writes.length) await this.database.write(...writes);
    return answers;
  }

  private writesFor(before: RecordWith<F> | undefined, after: RecordWith<F>): Write[] {
    if (!before) return [put(this.type, after)];
    const old: Record<string, unknown> = before;
    const changes = Object.entries(after).filter(([name, value]) => value !== old[name]);
    if (!changes.length) return [];
    const isThis = `WHERE "${this.type.key}" = ?`;
    return [
      update(this.type, Object.fromEntries(changes) as Changes<F>, isThis, [this.keyOf(before)]),
    ];
  }

  private keyOf(record: RecordWith<F>): string {
    const values: Record<string, unknown> = record;
    return String(values[this.type.key]);
  }
}
