import { currentUnixTimestampSeconds } from '../../../../nostr/currentUnixTimestampSeconds.ts';
import { notInFuture } from '../../believableTime.ts';
import type { DBISAR } from '../../database/DBISAR.ts';
import { MarkDBISAR } from '../MarkDBISAR.ts';

const MINUTE = 60;
const DAY = 86_400;

/**
 * For each source on each relay: up to when its events have been handled. In whole minutes, so that a busy chat does
 * not write all the time, and those that were followed together are asked for together.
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
    return notInFuture(this.marks.get(source) ?? 0);
  }

  /**
   * The day on which this device first wanted these events, in seconds: earlier ones are never fetched. Zero in a new
   * database.
   */
  firstDayOf(name: string): number {
    const known = this.marks.get(name);
    if (known !== undefined) return known;
    const now = currentUnixTimestampSeconds();
    const today = now - (now % DAY);
    this.set(name, this.marks.size ? today : 0);
    return this.marks.get(name) ?? 0;
  }

  move(source: string, until: number): void {
    const time = notInFuture(until);
    const minute = time - (time % MINUTE);
    const mark = this.marks.get(source) ?? 0;
    if (minute > mark || mark > notInFuture(mark)) this.set(source, minute);
  }

  moveBack(source: string, until: number): void {
    if (until < this.get(source)) this.set(source, until);
  }

  /** Returns the time from which on no event is missing, or 0 if all events of the source are here. */
  getStart(source: string): number {
    return this.marks.get(startOf(source)) ?? 0;
  }

  setStart(source: string, start: number): void {
    this.set(startOf(source), start);
  }

  /** Returns the time since when events may be missing although the mark is later, or 0 if all are here. */
  getGap(source: string): number {
    return this.marks.get(gapOf(source)) ?? 0;
  }

  setGap(source: string, since: number): void {
    if (since !== this.getGap(source)) this.set(gapOf(source), since);
  }

  /** Called after an event could not be handled: if the disk is full, this write shows it, and later when it is not. */
  saveAgain(source: string): void {
    this.set(source, this.get(source));
  }

  whenThereIsSpace(listener: () => void): void {
    const { failure } = this.database;
    failure.subscribe(() => {
      if (!failure.value) listener();
    });
  }

  private set(source: string, until: number): void {
    this.marks.set(source, until);
    this.database.saveToDB(MarkDBISAR, { source, until });
  }
}

function startOf(source: string): string {
  return `${source} start`;
}

function gapOf(source: string): string {
  return `${source} gap`;
}
