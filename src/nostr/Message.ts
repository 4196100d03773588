import type { Event } from './Event.ts';
import type { OKEvent } from './OKEvent.ts';

/** What a relay says in one frame: https://github.com/nostr-protocol/nips/blob/master/01.md */
export type Message =
  /** An event whose id and signature are right. */
  | { type: 'EVENT'; message: Event }
  | { type: 'OK'; message: OKEvent }
  /** The subscription of which everything stored has been sent. */
  | { type: 'EOSE'; message: string }
  | { type: 'CLOSED'; message: { subscriptionId: string; message: string } }
  | { type: 'NOTICE'; message: string }
  /** The challenge that the relay wants signed. */
  | { type: 'AUTH'; message: string }
  /** Nothing to act upon; `message` says why. */
  | { type: 'refused'; message: string };
