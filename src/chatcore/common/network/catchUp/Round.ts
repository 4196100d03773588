import { currentUnixTimestampSeconds } from '../../../../nostr/currentUnixTimestampSeconds.ts';
import type { Filter } from '../../../../nostr/Filter.ts';
import { notInFuture } from '../../believableTime.ts';
import type { Connect } from '../Connect.ts';
import type { EventCallBack, SubscriptionOptions } from '../connect/Subscriptions.ts';
import type { Feed } from '../Feed.ts';
import type { NewEvents } from './NewEvents.ts';

/**
 * No relay gives fewer events at a time: a smaller page has left out nothing. So many also come where the network is slow,
 * and soon gone again.
 */
const SMALLEST_PAGE = 10;

/** What has come of an answer that was cut off. The next round goes on from there. */
export interface CutAnswer {
  /** In seconds. What came to the relay since then is missing. */
  askedAt: number;
  /** What is as old as this, or older, is missing, too: everything if it is not set. */
  until?: number;
  /** The time of the newest event that has come. */
  newest: number;
}

interface RoundListener {
  /** Gets what the relay has stored. */
  missed: EventCallBack;
  /** Gets what is sent from now on. */
  arrived: EventCallBack;
  /** Called when the relay, or a lost connection, has ended the subscription to new events. */
  ended(): void;
  /** Called when the relay refuses something, with its words. */
  refused(words: string): void;
  /** Called when only the newest events of a source have come: before `oldest` there may be others. */
  cut(source: string, oldest: number): void;
}

/** What a relay has sent for one question. */
interface Page {
  count: number;
  /** The time of the oldest one, infinity when there is none. */
  oldest: number;
}

interface NewestPage extends Page {
  /** One promise for each event that was not known. */
  handling: (void | Promise<void>)[];
}

/**
 * A feed on one relay, from the moment it opens. One subscription brings what comes, whatever its sender's clock says;
 * others bring what was missed. Relays give the newest first, and only so many: so those go back page by page.
 */
export class Round {
  state: 'catching up' | 'complete' | 'incomplete' = 'catching up';
  /** The time of the newest event: when the round is complete, nothing older is missing. */
  newest = 0;
  private readonly subscriptionIds: string[] = [];
  /** Ends the subscription to new events. */
  leave = () => {};

  constructor(
    private readonly needs: {
      connect: Connect;
      newEvents: NewEvents;
      /** By question. */
      cutAnswers: Map<string, CutAnswer>;
    },
    private readonly relay: string,
    private readonly feed: Pick<Feed, 'kinds' | 'by' | 'newest' | 'overlap'>,
    readonly sources: readonly string[],
    private readonly listener: RoundListener,
  ) {}

  /**
   * Fetches what each source has sent since its time, and follows what comes. Fails if the relay does not send everything.
   * With `isUrgent`, `fetchMissed` has to bring what is older.
   */
  async catchUp(since: ReadonlyMap<string, number>, isUrgent = false): Promise<void> {
    try {
      // New events are subscribed to first, so that none is missed between the two questions.
      const following = this.sources.length ? this.follow() : undefined;
      await Promise.resolve();
      await Promise.all([following, this.fetchMissed(since, isUrgent)]);
      this.state = 'complete';
    } catch (error) {
      this.state = 'incomplete';
      throw error;
    }
  }

  /** Ends the subscriptions. A `catchUp` that still runs never resolves. */
  end(): void {
    this.leave();
    for (const id of this.subscriptionIds) this.needs.connect.closeRequests(id);
  }

  private follow(): Promise<void> {
    const { arrived, ended } = this.listener;
    return new Promise((begun, reject) => {
      this.leave = this.needs.newEvents.follow(this.relay, {
        filter: this.filter(this.sources),
        callBack: arrived,
        begun,
        failed: (words) => reject(this.failure(words)),
        timeCallBack: (createdAt) => this.heard(createdAt),
        ended,
      });
    });
  }

  async fetchMissed(since: ReadonlyMap<string, number>, isUrgent = false): Promise<void> {
    const bySince = new Map<number, string[]>();
    for (const [source, time] of since) {
      const others = bySince.get(time);
      if (others) others.push(source);
      else bySince.set(time, [source]);
    }
    const { newest } = this.feed;
    const fetching = [...bySince].flatMap(([time, sources]) =>
      newest
        ? sources.map((source) => this.fetchNews(source, time, newest))
        : [this.fetch(sources, time, isUrgent)],
    );
    await Promise.all(fetching);
  }

  private async fetchNews(source: string, since: number, newest: number): Promise<void> {
    const { count, oldest } = await this.fetchNewest(source, { since });
    const isNewSource = since === 0;
    if (count >= newest || (count && isNewSource)) this.listener.cut(source, oldest);
  }

  /** For feeds that want only the newest events. */
  async fetchNewest(source: string, limits: Filter): Promise<NewestPage> {
    const page: NewestPage = { count: 0, oldest: Number.POSITIVE_INFINITY, handling: [] };
    const callBack: EventCallBack = (event, relay) => {
      const handling = this.listener.missed(event, relay);
      page.handling.push(handling);
      return handling;
    };
    const timeCallBack = (createdAt: number) => {
      page.count++;
      page.oldest = Math.min(page.oldest, createdAt);
    };
    const filter = { ...this.filter([source]), ...limits, limit: this.feed.newest };
    await this.ask(filter, { timeCallBack }, callBack);
    return page;
  }

  /** Fetches everything since then. After a cut only what is missing, in small pages: or it might never come. */
  private async fetch(sources: string[], since: number, isUrgent: boolean): Promise<void> {
    const { cutAnswers } = this.needs;
    const { returning, urgent = returning } = this.feed.overlap;
    const overlap = isUrgent ? urgent : returning;
    const question = `${this.relay} ${since} ${sources}`;
    const last = cutAnswers.get(question);
    const areSmall = isUrgent || last !== undefined;
    const filter = { ...this.filter(sources), since };
    const askedAt = currentUnixTimestampSeconds();
    const newsSince = last ? last.askedAt - overlap : since;
    const isPartKnown = last?.until !== undefined && newsSince > since;
    const answer: CutAnswer = isPartKnown ? { ...last } : { askedAt, newest: 0 };
    this.newest = Math.max(this.newest, answer.newest);
    const older = isPartKnown ? { ...filter, until: last.until } : filter;
    try {
      await this.fetchPages(older, areSmall, (oldest) => {
        answer.until = oldest;
      });
      // News come last: on each connection the same ones would take the room of what is missing.
      if (isPartKnown) await this.fetchPages({ ...filter, since: newsSince }, areSmall);
      cutAnswers.delete(question);
    } catch (error) {
      answer.newest = this.newest;
      cutAnswers.set(question, answer);
      throw error;
    }
  }

  /**
   * Asks for the next page as soon as one has arrived, while that one is still being read. Small pages become larger while
   * the connection holds. `reached` gets the time after which everything has come.
   */
  private async fetchPages(
    filter: Filter,
    areSmall: boolean,
    reached: (oldest: number) => void = () => {},
  ): Promise<void> {
    const pages: Promise<void>[] = [];
    const ask = (limits: Filter, options: SubscriptionOptions = {}) => {
      const page = this.ask({ ...filter, ...limits }, options);
      page.catch(() => {}); // `Promise.all` below throws it
      pages.push(page);
      return page;
    };
    let limit = SMALLEST_PAGE;
    let page = await arrivalOf(ask, areSmall ? { limit } : {});
    while (page.count >= SMALLEST_PAGE) {
      const { oldest } = page;
      Promise.all(pages).then(
        () => reached(oldest),
        () => {},
      );
      // The last page may have left out other events of its oldest second.
      ask({ since: oldest, until: oldest });
      limit += SMALLEST_PAGE;
      page = await arrivalOf(ask, { ...(areSmall && { limit }), until: oldest - 1 });
      if (page.oldest >= oldest) break;
    }
    await Promise.all(pages);
  }

  /** Resolves when all stored events that match have been handed on. */
  private ask(
    filter: Filter,
    options: SubscriptionOptions,
    callBack: EventCallBack = this.listener.missed,
  ): Promise<void> {
    return new Promise((resolve, reject) => {
      const eoseCallBack: SubscriptionOptions['eoseCallBack'] = ({ status, message }) => {
        if (status) resolve();
        else reject(this.failure(message));
      };
      const timeCallBack = (createdAt: number) => {
        this.heard(createdAt);
        options.timeCallBack?.(createdAt);
      };
      const id = this.needs.connect.addSubscriptions({ [this.relay]: [filter] }, callBack, {
        ...options,
        eoseCallBack,
        timeCallBack,
      });
      this.subscriptionIds.push(id);
    });
  }

  private heard(createdAt: number): void {
    // The sender's clock may be ahead: a mark in the future would leave out what comes next.
    this.newest = Math.max(this.newest, notInFuture(createdAt));
  }

  private failure(words: string): Error {
    if (words) this.listener.refused(words);
    return new Error(`${this.relay} has not given everything`);
  }

  private filter(sources: readonly string[]): Filter {
    return { kinds: this.feed.kinds, [this.feed.by]: sources };
  }
}

/** Resolves when all events of a page have arrived. They may still have to be read. */
async function arrivalOf(
  ask: (limits: Filter, options: SubscriptionOptions) => Promise<void>,
  limits: Filter,
): Promise<Page> {
  const page = { count: 0, oldest: Number.POSITIVE_INFINITY };
  const timeCallBack = (createdAt: number) => {
    page.count++;
    page.oldest = Math.min(page.oldest, createdAt);
  };
  await new Promise<void>((sentCallBack, reject) => {
    ask(limits, { timeCallBack, sentCallBack }).then(sentCallBack, reject);
  });
  return page;
}
