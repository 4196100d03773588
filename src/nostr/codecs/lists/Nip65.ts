/** Where somebody reads and writes: https://github.com/nostr-protocol/nips/blob/master/65.md */
import type { Event } from '../../Event.ts';
import { expectKind, tagsNamed, tagValue } from '../reading.ts';

export interface Relay {
  url: string;
  /** "read" or "write"; both when there is none. */
  marker?: string;
}

const RELAY_LIST = 10002;

export const Nip65 = {
  decode(event: Event): Relay[] {
    expectKind(event, 'nip65', RELAY_LIST);
    return Nip65.toRelays(event.tags);
  },

  toRelays(tags: string[][]): Relay[] {
    return tagsNamed(tags, 'r').map((tag) => ({ url: tagValue(tag), marker: tag[2] }));
  },
};
