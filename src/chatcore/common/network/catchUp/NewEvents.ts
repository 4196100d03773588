import { GIFT_WRAP } from '../../../../nostr/codecs/chats/Nip59.ts';
import { GROUP_EVENT } from '../../../../nostr/codecs/chats/Nip104.ts';
import type { Event } from '../../../../nostr/Event.ts';
import { Filter } from '../../../../nostr/Filter.ts';
import type { Connect } from '../Connect.ts';
import type { EventCallBack } from '../connect/Subscriptions.ts';

const PRIVATE_MESSAGE = 4;
/**
 * These have a subscription of their own. Some relays refuse gift wraps, and that must not keep other events back. A group
 * needs each event, also one that a relay sends late for a subscription that has just been replaced.
 */
const ALONE = [GIFT_WRAP, GROUP_EVENT];

export interface Follower {
  readonly filter: Filter;
  readonly callBack: EventCallBack;
  /** Called when the relay sends what comes from now on. */
  begun(): void;
  /** Called instead when the relay refuses that, with its words, or does not answer. */
  failed(words: string): void;
  /** Gets the time of each event that arrives. */
  timeCallBack(createdAt: number): void;
  /** Called when the relay, or a lost connection, has ended the subscription. */
  ended(): void;
}

/** The events that relays get from now on. Most feeds share a subscription, because relays allow only a few. */
export class NewEvents {
  private readonly shared = new Map<string, Shared>();

  constructor(private readonly connect: Connect) {}

  /** Returns the function that ends it. The relay is asked as soon as the running code has ended. */
  follow(relay: string, follower: Follower): () => void {
    const { kinds = [] } = follower.filter;
    if (kinds.some((kind) => ALONE.includes(kind)))
      return new Shared(this.connect, relay).add(follower);
    // Some relays refuse private messages, too.
    const name = `${relay} ${kinds.includes(PRIVATE_MESSAGE)}`;
    const shared = this.shared.get(name) ?? new Shared(this.connect, relay);
    this.shared.set(name, shared);
    return shared.add(follower);
  }
}

/** When a feed joins, a new subscription takes the place of the last one. */
class Shared {
  private readonly followers = new Set<Follower>();
  /** The oldest first. */
  private subscriptionIds: string[] = [];
  private isPlanned = false;

  constructor(
    private readonly connect: Connect,
    private readonly relay: string,
  ) {}

  add(follower: Follower): () => void {
    this.followers.add(follower);
    if (!this.isPlanned) queueMicrotask(() => this.ask());
    this.isPlanned = true;
    return () => {
      this.followers.delete(follower);
      if (!this.followers.size) this.endFirst(this.subscriptionIds.length);
    };
  }

  private ask(): void {
    this.isPlanned = false;
    const followers = [...this.followers];
    if (!followers.length) return;
    const callBack = (event: Event, relay: string) =>
      followers.find(({ filter }) => Filter.fits(filter, event))?.callBack(event, relay);
    const filters = followers.map(({ filter }) => ({ ...filter, limit: 0 }));
    const id = this.connect.addSubscriptions({ [this.relay]: filters }, callBack, {
      closeSubscription: false,
      timeCallBack: (createdAt) => {
        for (const follower of followers) follower.timeCallBack(createdAt);
      },
      eoseCallBack: ({ status, message }) => {
        // Until now, events for the last subscription were still on their way.
        if (status) this.endFirst(this.subscriptionIds.indexOf(id));
        for (const follower of followers) status ? follower.begun() : follower.failed(message);
      },
      closedCallBack: () => {
        for (const follower of followers) follower.ended();
      },
    });
    this.subscriptionIds.push(id);
  }

  private endFirst(count: number): void {
    for (const id of this.subscriptionIds.splice(0, Math.max(0, count)))
      this.connect.closeRequests(id);
  }
}
