import type { DBISAR } from '../database/DBISAR.ts';
import type { RunningWork } from '../thread/RunningWork.ts';
import type { Connect } from './Connect.ts';
import { Followed } from './catchUp/Followed.ts';
import { Marks } from './catchUp/Marks.ts';
import { NewEvents } from './catchUp/NewEvents.ts';
import type { Feed } from './Feed.ts';

/** Brings the events that relays have got since the last time, then those that follow. */
export class CatchUp {
  private readonly marks: Marks;
  private readonly newEvents: NewEvents;

  constructor(
    private readonly connect: Connect,
    database: DBISAR,
    private readonly work: RunningWork,
  ) {
    this.marks = new Marks(database);
    this.newEvents = new NewEvents(connect);
  }

  /** Before anything is followed. */
  async loadMarks(): Promise<void> {
    await this.marks.load();
  }

  /** For a feed that a later version of the app has added, or a change of the operator's: see `Marks`. */
  firstDayOf(name: string): number {
    return this.marks.firstDayOf(name);
  }

  /** Follows the feed on every relay with one of its roles, each time the relay opens. */
  follow(feed: Feed): Followed {
    const { connect, marks, newEvents, work } = this;
    return new Followed(feed, { connect, marks, newEvents, work });
  }
}
