import { currentUnixTimestampSeconds } from '../../../../nostr/currentUnixTimestampSeconds.ts';
import type { DBISAR } from '../../database/DBISAR.ts';
import { MarkDBISAR } from '../MarkDBISAR.ts';

const MINUTE = 60;

/**
 * Up to when everything has been handled, for each source: who is followed, and on which relay. In whole minutes, so
 * that busy chats do not write all the time, and those that were followed together are asked for together.
 */
export class Marks {
  private readonly marks = new Map<string, number>();

  constructor(private readonly database: DBISAR) {}

  async load(): Promise<void> {
    const marks = await this.database.find(MarkDBISAR);
    for (const { source, until } of marks) this.marks.set(source, until);
  }

  /** Zero for a new source. */
  get(source: string): number {
    const mark = this.marks.get(source) ?? 0;
    // The device's clock may have been ahead when it was set.
    return Math.min(mark, currentUnixTimestampSeconds());
  }

  move(source: string, until: number): void {
    const minute = until - (until % MINUTE);
    const mark = this.marks.get(source) ?? 0;
    if (minute <= mark && mark <= currentUnixTimestampSeconds()) return;
    this.set(source, minute);
  }

  moveBack(source: string, until: number): void {
    if (until < this.get(source)) this.set(source, until);
  }

  private set(source: string, until: number): void {
    this.marks.set(source, until);
    this.database.saveToDB(MarkDBISAR, { source, until });
  }
}
