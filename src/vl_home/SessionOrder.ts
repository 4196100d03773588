import { ValueNotifier } from '../platform/ValueNotifier.ts';
import type { ChatSessionModelISAR } from '../vl_common/hub/ChatSessionModelISAR.ts';

/** Some rows in their order: those that are pinned, then by their last activity, and in the same moment by their ids. */
export class SessionOrder {
  readonly rows = new ValueNotifier<readonly ChatSessionModelISAR[] | undefined>(undefined);
  private readonly changed = new Map<string, ChatSessionModelISAR | undefined>();

  constructor(readonly hasPinned: boolean) {}

  /** Adds rows that are sorted already, after all others. */
  append(sorted: readonly ChatSessionModelISAR[]): void {
    this.rows.value = [...(this.rows.value ?? []), ...sorted];
  }

  /** Adds a row, or moves one that has changed. */
  put(row: ChatSessionModelISAR): void {
    this.change(row.chatId, row);
  }

  remove(chatId: string): void {
    this.change(chatId, undefined);
  }

  /** Gathers the changes of one moment, which are shown together. */
  private change(chatId: string, row: ChatSessionModelISAR | undefined): void {
    if (!this.changed.size) setTimeout(() => this.publish());
    this.changed.set(chatId, row);
  }

  /** Moves only the rows that have changed: sorting thousands for one message would take too long. */
  private publish(): void {
    const before = this.rows.value ?? [];
    const rows = before.filter(({ chatId }) => !this.changed.has(chatId));
    const moved = [...this.changed.values()].filter((row) => row !== undefined);
    this.changed.clear();
    if (!moved.length && rows.length === before.length) return;
    for (const row of moved) rows.splice(this.placeOf(row, rows), 0, row);
    this.rows.value = rows;
  }

  private placeOf(row: ChatSessionModelISAR, rows: readonly ChatSessionModelISAR[]): number {
    let [low, high] = [0, rows.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      const other = rows[middle];
      if (other && this.isBefore(row, other)) high = middle;
      else low = middle + 1;
    }
    return low;
  }

  private isBefore(a: ChatSessionModelISAR, b: ChatSessionModelISAR): boolean {
    if (this.hasPinned && a.alwaysTop !== b.alwaysTop) return a.alwaysTop;
    const byTime = b.lastActivityTime - a.lastActivityTime;
    return byTime ? byTime < 0 : a.chatId < b.chatId;
  }
}
