import { currentUnixTimestampSeconds } from '../../../../nostr/currentUnixTimestampSeconds.ts';
import type { Filter } from '../../../../nostr/Filter.ts';
import type { Connect } from '../Connect.ts';
import type { EventCallBack, SubscriptionOptions } from '../connect/Subscriptions.ts';
import type { Feed } from '../Feed.ts';

export interface RoundListener {
  callBack: EventCallBack;
  /** What comes now does not come any more. */
  ended(): void;
}

/**
 * A feed on one relay, from the moment it opens. One subscription brings what comes, whatever its sender's clock says;
 * others bring what was missed. Relays give the newest first, and only so many: so those go back page by page.
 */
export class Round {
  isCatchingUp = true;
  /** Up to when everything has come. Nothing while something is missing. */
  completeUntil: number | undefined;
  private readonly subscriptionIds: string[] = [];

  constructor(
    private readonly connect: Connect,
    private readonly relay: string,
    private readonly feed: Pick<Feed, 'kind' | 'by'>,
    readonly sources: readonly string[],
    private readonly listener: RoundListener,
  ) {}

  /** Fails when the relay does not give everything. */
  async catchUp(since: (source: string) => number): Promise<void> {
    const startedAt = currentUnixTimestampSeconds();
    const bySince = new Map<number, string[]>();
    for (const source of this.sources) {
      const time = since(source);
      bySince.set(time, [...(bySince.get(time) ?? []), source]);
    }
    try {
      if (!this.sources.length) return;
      await Promise.all([
        this.follow(),
        ...[...bySince].map(([time, sources]) => this.fetch(sources, time)),
      ]);
      this.completeUntil = startedAt;
    } finally {
      this.isCatchingUp = false;
    }
  }

  /** Whoever waits for it waits for ever. */
  end(): void {
    for (const id of this.subscriptionIds) this.connect.closeRequests(id);
  }

  private follow(): Promise<void> {
    return this.ask(
      { ...this.filter(this.sources), limit: 0 },
      {
        closeSubscription: false,
        timeCallBack: () => {
          if (this.completeUntil) this.completeUntil = currentUnixTimestampSeconds();
        },
        closedCallBack: this.listener.ended,
      },
    );
  }

  /** Asks for the next page as soon as one has arrived: meanwhile that is read. */
  private async fetch(sources: string[], since: number): Promise<void> {
    const filter = { ...this.filter(sources), since };
    const pages: Promise<void>[] = [];
    const ask = (limits: Filter, options: SubscriptionOptions = {}) => {
      const page = this.ask({ ...filter, ...limits }, options);
      page.catch(() => {}); // looked at in the end
      pages.push(page);
      return page;
    };
    let oldest = await arrivalOf(ask);
    while (Number.isFinite(oldest)) {
      // The last page may have ended in the middle of this second.
      ask({ since: oldest, until: oldest });
      const older = await arrivalOf(ask, { until: oldest - 1 });
      if (older >= oldest) break;
      oldest = older;
    }
    await Promise.all(pages);
  }

  /** Resolves when what the relay has, or gives at once, has been handed on. */
  private ask(filter: Filter, options: SubscriptionOptions): Promise<void> {
    return new Promise((resolve, reject) => {
      const eoseCallBack: SubscriptionOptions['eoseCallBack'] = ({ status }) => {
        if (status) resolve();
        else reject(new Error(`${this.relay} has not given everything`));
      };
      const id = this.connect.addSubscriptions({ [this.relay]: [filter] }, this.listener.callBack, {
        ...options,
        eoseCallBack,
      });
      this.subscriptionIds.push(id);
    });
  }

  private filter(sources: readonly string[]): Filter {
    return { kinds: [this.feed.kind], [this.feed.by]: sources };
  }
}

/** The time of a page's oldest event, infinity when it is empty. */
async function arrivalOf(
  ask: (limits: Filter, options: SubscriptionOptions) => Promise<void>,
  limits: Filter = {},
): Promise<number> {
  let oldest = Number.POSITIVE_INFINITY;
  const timeCallBack = (createdAt: number) => {
    oldest = Math.min(oldest, createdAt);
  };
  await new Promise<void>((sentCallBack, reject) => {
    ask(limits, { timeCallBack, sentCallBack }).then(sentCallBack, reject);
  });
  return oldest;
}
