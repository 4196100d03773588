import type { Event } from '../../../../nostr/Event.ts';
import { isUnreadable } from '../../../../nostr/Unreadable.ts';
import { inBatches } from '../../../../platform/threads/inBatches.ts';
import type { RunningWork } from '../../thread/RunningWork.ts';
import { Turns } from '../../thread/Turns.ts';
import type { Feed } from '../Feed.ts';

const MOST_AT_ONCE = 32;

interface Arrival {
  event: Event;
  relay: string;
  /** The event has just been sent: it is read before all that was missed, which may take a while. */
  isNew: boolean;
}

interface DeliveriesListener {
  /** Whether older events may still come. */
  isCatchingUp(): boolean;
  /** Called when all events have been handled, or have failed. */
  idle(): void;
}

/** Hands a feed's events on, the oldest first where the order matters. */
export class Deliveries {
  /** Events whose handling has failed, and which may succeed later. */
  private readonly failures = new Map<string, Arrival>();
  /** By the name that `turnOf` returns. */
  private readonly queues = new Map<string, (arrival: Arrival) => Promise<unknown>>();
  private readonly turns = new Turns(MOST_AT_ONCE);
  private early: { event: Event; start: () => void }[] = [];
  private underWay = 0;

  constructor(
    private readonly feed: Feed,
    private readonly work: RunningWork,
    private readonly listener: DeliveriesListener,
  ) {
    void work.hasLeft.then(() => this.startEarly());
  }

  get isIdle(): boolean {
    return this.underWay === 0;
  }

  async deliver(arrival: Arrival): Promise<void> {
    const { event } = arrival;
    this.underWay++;
    try {
      const name = this.feed.turnOf?.(event);
      if (name !== undefined && this.listener.isCatchingUp()) await this.olderOnes(event);
      const failure = await this.queueOf(name)(arrival);
      if (failure) throw failure;
      this.failures.delete(event.id);
    } catch (error) {
      if (isUnreadable(error)) this.failures.delete(event.id);
      else this.failures.set(event.id, arrival);
      throw error;
    } finally {
      this.underWay--;
      if (this.isIdle) this.listener.idle();
    }
  }

  private queueOf(name: string | undefined): (arrival: Arrival) => Promise<unknown> {
    if (name === undefined) return async (arrival) => (await this.handOn([arrival]))[0];
    const queue =
      this.queues.get(name) ??
      inBatches((arrivals: Arrival[]) => this.handOn(arrivals), { inTurn: true });
    this.queues.set(name, queue);
    return queue;
  }

  /** Returns an error or nothing for each arrival. If all fail together, each is tried alone. */
  private async handOn(arrivals: Arrival[]): Promise<unknown[]> {
    const [relay = ''] = arrivals.map((arrival) => arrival.relay);
    const events = arrivals.map(({ event }) => event);
    const isFirst = arrivals.some(({ isNew }) => isNew);
    const receive = async () => {
      this.work.signal.throwIfAborted();
      await this.feed.receive(events, relay);
    };
    try {
      await this.turns.run(undefined, receive, { isFirst });
      return arrivals.map(() => undefined);
    } catch (error) {
      if (arrivals.length === 1) return [error];
      const failures: unknown[] = [];
      for (const arrival of arrivals) failures.push(...(await this.handOn([arrival])));
      return failures;
    }
  }

  /** Hands on the events that waited for older ones, since none will come. */
  startEarly(): void {
    const early = this.early.sort((a, b) => byAge(a.event, b.event));
    this.early = [];
    for (const { start } of early) start();
  }

  failedFrom(relay: string): Arrival[] {
    return [...this.failures.values()].filter((failure) => failure.relay === relay);
  }

  /** Returns the time of the oldest failed event for each source that has one. */
  oldestFailed(): Map<string, number> {
    const times = new Map<string, number>();
    for (const { event } of this.failures.values()) {
      for (const source of this.sourcesOf(event)) {
        times.set(source, Math.min(event.createdAt, times.get(source) ?? event.createdAt));
      }
    }
    return times;
  }

  /** Called after the relay was asked again: what it did not send a second time is not there any more. */
  forget(failures: Arrival[]): void {
    for (const failure of failures) {
      const { id } = failure.event;
      if (this.failures.get(id) === failure) this.failures.delete(id);
    }
  }

  private sourcesOf({ pubkey, tags }: Event): string[] {
    const { by } = this.feed;
    if (by === 'authors') return [pubkey];
    return tags.flatMap(([name, value = '']) => (`#${name}` === by ? [value] : []));
  }

  private olderOnes(event: Event): Promise<void> {
    return new Promise((start) => {
      this.early.push({ event, start });
    });
  }
}

function byAge(a: Event, b: Event): number {
  return a.createdAt - b.createdAt || (a.id < b.id ? -1 : 1);
}
