import { currentUnixTimestampSeconds } from '../../../../nostr/currentUnixTimestampSeconds.ts';
import type { Repetition } from '../../thread/Repetition.ts';
import type { RunningWork } from '../../thread/RunningWork.ts';
import type { Connect, ConnectStatusListener } from '../Connect.ts';
import { ConnectStatus } from '../ConnectStatus.ts';
import type { Feed } from '../Feed.ts';
import type { RelayKind } from '../RelayKind.ts';
import { Deliveries } from './Deliveries.ts';
import type { Marks } from './Marks.ts';
import type { NewEvents } from './NewEvents.ts';
import { type CutAnswer, Round } from './Round.ts';

/** Invitations often come in a row: one round serves them all. */
const RENEWAL_DELAY = 100;
/** In seconds. Then a relay is asked as on entering: a clock that is set by hand may date messages hours back. */
const LONGEST_TRUST = 12 * 3600;

interface FollowedNeeds {
  readonly connect: Connect;
  readonly marks: Marks;
  readonly newEvents: NewEvents;
  readonly work: RunningWork;
}

/** A feed on all its relays. */
export class Followed {
  /** One for each open relay. */
  private readonly rounds = new Map<string, Round>();
  /** When each relay was last asked with the larger overlap, and has given everything. In seconds. */
  private readonly enteredAt = new Map<string, number>();
  /** By open relay: the sources from which nothing is missing. */
  private readonly upToDate = new Map<string, Set<string>>();
  private readonly cutAnswers = new Map<string, CutAnswer>();
  private readonly deliveries: Deliveries;
  private readonly connect: Connect;
  private readonly marks: Marks;
  private readonly work: RunningWork;
  private isCaughtUp = false;
  private renewalTimer: ReturnType<typeof setTimeout> | undefined;
  private readonly repetition: Repetition;

  constructor(
    private readonly feed: Feed,
    private readonly needs: FollowedNeeds,
  ) {
    const { connect, marks, work } = needs;
    this.connect = connect;
    this.marks = marks;
    this.work = work;
    this.deliveries = new Deliveries(feed, work, {
      isCatchingUp: () => this.isCatchingUp(),
      idle: () => this.settle(),
    });
    this.repetition = work.repeating(() => this.beginAll());
    void work.hasLeft.then(() => clearTimeout(this.renewalTimer));
    connect.addConnectStatusListener(this.statusChanged);
    marks.whenThereIsSpace(() => this.repetition.hurry());
    this.beginAll();
  }

  /** Called when the sources have changed. */
  renew(): void {
    if (this.work.signal.aborted) return;
    this.renewalTimer ??= setTimeout(() => {
      this.renewalTimer = undefined;
      this.beginAll();
    }, RENEWAL_DELAY);
  }

  /** Returns whether all events of a source have been handled, and new ones arrive at once. */
  hasCaughtUp(source: string): boolean {
    return [...this.upToDate.values()].some((sources) => sources.has(source));
  }

  /** Fetches a source's events from this time on once more, except for those that have been handled. */
  askAgain(source: string, since: number): void {
    for (const [relay, { relayKinds }] of this.connect.webSockets) {
      if (this.isWanted(relayKinds)) this.marks.moveBack(this.nameOf(relay, source), since);
      this.upToDate.get(relay)?.delete(source);
    }
    this.cutAnswers.clear();
    this.renew();
  }

  /**
   * For a source that is not wanted any more, after all that came from it was deleted: if it is wanted again later, all
   * of its events come again.
   */
  forget(source: string): void {
    this.beginAll(); // or the running rounds would move its marks once more
    this.cutAnswers.clear();
    for (const relay of this.connect.webSockets.keys())
      this.marks.moveBack(this.nameOf(relay, source), 0);
  }

  /**
   * Fetches older events of a source of which only the newest have come, unless all since `time` are here. Returns
   * whether there may be still older ones.
   */
  async fetchSince(source: string, time: number): Promise<boolean> {
    const rounds = [...this.rounds].filter(([, { sources }]) => sources.includes(source));
    const fetching = rounds.map(async ([relay, round]) => {
      const name = this.nameOf(relay, source);
      const start = this.marks.getStart(name);
      if (start <= time) return false;
      const { count, oldest, handling } = await round.fetchNewest(source, { until: start });
      await Promise.allSettled(handling);
      // If one second fills a whole page, the rest of that second is given up, or older events would never come.
      this.marks.setStart(name, count ? Math.min(oldest, start - 1) : 0);
      return count > 0;
    });
    const answers = await Promise.allSettled(fetching);
    return answers.some((answer) => answer.status === 'fulfilled' && answer.value);
  }

  /** Called when the events before those that have come are not wanted any more. */
  giveUpOlder(source: string): void {
    for (const relay of this.connect.webSockets.keys())
      this.marks.setStart(this.nameOf(relay, source), 0);
  }

  private readonly statusChanged: ConnectStatusListener = (relay, status, relayKinds) => {
    if (status !== ConnectStatus.open) {
      this.rounds.get(relay)?.leave();
      this.rounds.delete(relay);
      this.upToDate.delete(relay);
    } else if (this.isWanted(relayKinds) && !this.rounds.has(relay)) {
      this.begin(relay);
    }
  };

  private isWanted(relayKinds: readonly RelayKind[]): boolean {
    return relayKinds.some((kind) => this.feed.relayKinds.includes(kind));
  }

  private beginAll(): void {
    for (const relay of this.connect.relays(this.feed.relayKinds)) this.begin(relay);
  }

  private begin(relay: string): void {
    const last = this.rounds.get(relay);
    const needs = { ...this.needs, cutAnswers: this.cutAnswers };
    const round: Round = new Round(needs, relay, this.feed, this.feed.sources(relay), {
      missed: (event) => this.deliveries.deliver({ event, relay, isNew: false }),
      arrived: (event) => this.deliveries.deliver({ event, relay, isNew: true }),
      ended: () => this.incomplete(relay, round),
      refused: (words) => this.feed.refused?.(words, relay),
      cut: (source, oldest) => this.marks.setStart(this.nameOf(relay, source), oldest),
    });
    this.rounds.set(relay, round);
    this.isCaughtUp = false;
    this.catchUp(relay, round);
    // The last round ends only now, so that no event is missed between the two.
    last?.end();
  }

  private async catchUp(relay: string, round: Round): Promise<void> {
    const failed = this.deliveries.failedFrom(relay);
    if (failed.length) this.cutAnswers.clear(); // or they would not come again
    const now = currentUnixTimestampSeconds();
    const enteredAt = this.enteredAt.get(relay);
    const isTrusted = enteredAt !== undefined && now - enteredAt < LONGEST_TRUST;
    const isReturning = isTrusted && !failed.length;
    const { overlap, since: earliest = 0 } = this.feed;
    const { urgent } = overlap;
    const handledUntil = (source: string) => this.marks.get(this.nameOf(relay, source));
    const gapSince = (source: string) => this.marks.getGap(this.nameOf(relay, source));
    const since = timesOf(round, (source) => {
      // Since it was entered, the relay was asked with the smaller overlap only: that time is not complete.
      const completeUntil = Math.min(handledUntil(source), enteredAt ?? handledUntil(source));
      const time = isReturning
        ? handledUntil(source) - overlap.returning
        : completeUntil - overlap.entering;
      return Math.max(earliest, Math.min(time, gapSince(source) || time));
    });
    try {
      if (urgent && round.sources.some(gapSince)) {
        const newest = timesOf(round, (source) =>
          Math.max(earliest, handledUntil(source) - urgent),
        );
        await round.catchUp(newest, true);
        this.goOn(relay, round);
        await round.fetchMissed(since);
      } else {
        await round.catchUp(since);
      }
      for (const source of round.sources) this.marks.setGap(this.nameOf(relay, source), 0);
      if (!isReturning) this.enteredAt.set(relay, now);
      this.deliveries.forget(failed);
    } catch {
      if (this.work.signal.aborted) return;
      // The newest events may move the marks before older ones are here. The next start of the app goes on with those.
      for (const [source, time] of since)
        this.marks.setGap(this.nameOf(relay, source), Math.max(1, time)); // 0 means that there is none
      this.incomplete(relay, round);
    }
    this.goOn(relay, round);
  }

  /** Hands on the events that waited for older ones, also after a failure. */
  private goOn(relay: string, round: Round): void {
    if (this.rounds.get(relay) === round) this.deliveries.startEarly();
    this.settle();
  }

  /** Once no event is being handled, moves the marks up to the newest one, or to the oldest that has failed. */
  private settle(): void {
    if (!this.deliveries.isIdle) return;
    const oldestFailed = this.deliveries.oldestFailed();
    const rounds = [...this.rounds];
    // Before a renewal it is not known whether events are missing.
    const isKnown = !this.renewalTimer;
    const complete = rounds.filter(([, { state }]) => isKnown && state === 'complete');
    for (const [relay, { sources, newest }] of complete) {
      for (const source of sources) {
        const name = this.nameOf(relay, source);
        const failed = oldestFailed.get(source);
        this.marks.move(name, Math.min(newest, failed ?? newest));
        if (failed !== undefined) this.marks.saveAgain(name);
      }
    }
    if (oldestFailed.size) this.repetition.soon();
    if (this.isCaughtUp || !rounds.length || this.isCatchingUp()) return;
    this.isCaughtUp = true;
    for (const [relay, { sources }] of complete)
      this.upToDate.set(relay, new Set([...(this.upToDate.get(relay) ?? []), ...sources]));
    this.feed.caughtUp?.();
  }

  private isCatchingUp(): boolean {
    return [...this.rounds.values()].some(({ state }) => state === 'catching up');
  }

  /** Repeats a round that did not get everything. After a lost connection this happens when the relay opens. */
  private incomplete(relay: string, round: Round): void {
    if (this.rounds.get(relay) === round) this.repetition.soon();
  }

  private nameOf(relay: string, source: string): string {
    const { kinds, name = kinds } = this.feed;
    return `${relay} ${name} ${source}`;
  }
}

function timesOf({ sources }: Round, timeOf: (source: string) => number): Map<string, number> {
  return new Map(sources.map((source) => [source, timeOf(source)]));
}
