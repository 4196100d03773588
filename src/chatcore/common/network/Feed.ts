import type { Event } from '../../../nostr/Event.ts';
import type { RelayKind } from './RelayKind.ts';

/** What a service wants to get, also what was sent while nobody was there. */
export interface Feed {
  /** Tells its marks from those of another feed with the same kinds and sources. */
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
  /** In seconds: how much older than its arrival an event's time may be, when the circle is entered, and later. */
  overlap: { entering: number; returning: number };
  /**
   * Where anybody may have written for years, only so many of a source's events come by themselves, the newest.
   * `Followed.fetchSince` brings older ones.
   */
  newest?: number;
  /** Events with the same name are given in turn, the oldest first. Without names: side by side. */
  turnOf?(event: Event): string;
  /**
   * Gets each event once, and those that waited for the same turn together. When that fails it has changed nothing, and
   * each comes again by itself, unless it is unreadable.
   */
  receive(events: Event[], relay: string): Promise<void>;
  /** What was missed has been handled, or does not come now. */
  caughtUp?(): void;
}
