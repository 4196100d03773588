/** Whom somebody follows: https://github.com/nostr-protocol/nips/blob/master/02.md */
import type { Event } from '../../Event.ts';
import { expectKind, tagsNamed, tagValue } from '../reading.ts';

export interface Profile {
  pubkey: string;
  /** Empty when the list doesn't tell. */
  relay: string;
}

export const FOLLOWED = 3;

export const Nip2 = {
  decode(event: Event): Profile[] {
    expectKind(event, 'nip2', FOLLOWED);
    return Nip2.toProfiles(event.tags);
  },

  toProfiles(tags: string[][]): Profile[] {
    return tagsNamed(tags, 'p').map((tag) => ({ pubkey: tagValue(tag), relay: tag[2] ?? '' }));
  },
};
