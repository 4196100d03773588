import { ValueNotifier } from '../../../platform/ValueNotifier.ts';
import type { DBISAR } from './DBISAR.ts';
import type { Fields, RecordType, RecordWith } from './recordType.ts';

/** All records of a type in memory. For types with few records, whose newest version screens show. */
export class LiveRecords<F extends Fields> {
  private readonly notifiers = new Map<string, ValueNotifier<RecordWith<F>>>();

  constructor(
    private readonly database: DBISAR,
    private readonly type: RecordType<F>,
    private readonly keyOf: (record: RecordWith<F>) => string,
    /** Returns what is shown when nothing is stored under the key. */
    private readonly newRecord: (key: string) => RecordWith<F>,
  ) {}

  /** Loads the stored records. Notifiers that were asked for earlier change now. */
  async load(): Promise<void> {
    for (const record of await this.database.find(this.type))
      this.notifierOf(this.keyOf(record)).value = record;
  }

  has(key: string): boolean {
    return this.notifiers.has(key);
  }

  get(key: string): RecordWith<F> {
    return this.notifierOf(key).value;
  }

  /** A record's notifier stays the same for the whole stay. */
  notifierOf(key: string): ValueNotifier<RecordWith<F>> {
    const notifier = this.notifiers.get(key) ?? new ValueNotifier(this.newRecord(key));
    this.notifiers.set(key, notifier);
    return notifier;
  }

  all(): RecordWith<F>[] {
    return [...this.notifiers.values()].map(({ value }) => value);
  }

  change(key: string, changes: Partial<RecordWith<F>>): void {
    const notifier = this.notifierOf(key);
    const before: Record<string, unknown> = notifier.value;
    if (Object.entries(changes).every(([name, value]) => value === before[name])) return;
    notifier.value = { ...notifier.value, ...changes };
    this.database.saveToDB(this.type, notifier.value);
  }
}
