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

  private async fetch(sources: string[], since: number): Promise<void> {
    const filter = { ...this.filter(sources), since };
    let oldest = await this.fetchPage(filter);
    while (Number.isFinite(oldest)) {
      const [older] = await Promise.all([
        this.fetchPage({ ...filter, until: oldest - 1 }),
        // The last page may have ended in the middle of this second.
        this.fetchPage({ ...filter, since: oldest, until: oldest }),
      ]);
      if (older >= oldest) return;
      oldest = older;
    }
  }

  /** The time of its oldest event, infinity when there is none. */
  private async fetchPage(filter: Filter): Promise<number> {
    let oldest = Number.POSITIVE_INFINITY;
    const timeCallBack = (createdAt: number) => {
      oldest = Math.min(oldest, createdAt);
    };
    await this.ask(filter, { timeCallBack });
    return oldest;
  }

  /** Resolves when the relay has given what it has, or as much as it gives at once. */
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
