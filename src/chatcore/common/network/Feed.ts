import type { Event } from '../../../nostr/Event.ts';
import type { RelayKind } from './RelayKind.ts';

/** The events that a service wants, also those that were sent while the app was closed. */
export interface Feed {
  /** Only for a feed with the same kinds and sources as another one: each has its own marks. */
  name?: string;
  kinds: number[];
  /** How a relay finds the events of a source: by the tag that names whom or what they are for, or by their author. */
  by: '#e' | '#h' | '#p' | '#P' | 'authors';
  /** The events, groups or keys whose events are wanted from this relay. */
  sources(relay: string): string[];
  /** On which relays: all with one of these roles. */
  relayKinds: RelayKind[];
  /** In seconds: nothing from before it is asked for. */
  since?: number;
  /**
   * In seconds: how much older than its arrival an event's time may be, when the circle is entered, and later. Where
   * connections are lost too soon for that, the events of the `urgent` time come first, and people don't wait for others.
   */
  overlap: { entering: number; returning: number; urgent?: number };
  /**
   * How many of a source's events come by themselves, the newest first: public channels may have years of them.
   * `Followed.fetchSince` brings older ones.
   */
  newest?: number;
  /** Events with the same name are given in turn, the oldest first. Without names: side by side. */
  turnOf?(event: Event): string;
  /**
   * Gets each event once, and those that waited for the same turn together. A call that fails must have changed
   * nothing: its events come again, each alone, unless they are unreadable.
   */
  receive(events: Event[], relay: string): Promise<void>;
  /** Called when a relay does not give these events to the user, with its words. It is asked again later. */
  refused?(words: string, relay: string): void;
  /** Called when all missed events have been handled, or those that are left can't be fetched at the moment. */
  caughtUp?(): void;
}
