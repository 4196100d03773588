/** What is said to a relay: https://github.com/nostr-protocol/nips/blob/master/01.md */
import { Event } from './Event.ts';
import type { Filter } from './Filter.ts';

export const frames = {
  event: (event: Event) => JSON.stringify(['EVENT', Event.toJson(event)]),
  request: (subscriptionId: string, filters: Filter[]) =>
    JSON.stringify(['REQ', subscriptionId, ...filters]),
  close: (subscriptionId: string) => JSON.stringify(['CLOSE', subscriptionId]),
  /** Answers a challenge with the event that `Nip42.encode` made. */
  auth: (event: Event) => JSON.stringify(['AUTH', Event.toJson(event)]),
};
