/** What an app stores for itself: https://github.com/nostr-protocol/nips/blob/master/78.md */
import type { Event } from '../Event.ts';
import { expectKind, firstValue } from './reading.ts';

export interface AppData {
  /** Tells the author's data of several apps apart. */
  d?: string;
  pubkey: string;
  createAt: number;
  content: string;
}

export const APP_DATA = 30078;

export const Nip78 = {
  decodeAppData(event: Event): AppData {
    expectKind(event, 'nip78', APP_DATA);
    return {
      d: Nip78.dTag(event.tags),
      pubkey: event.pubkey,
      createAt: event.createdAt,
      content: event.content,
    };
  },

  dTag(tags: string[][]): string | undefined {
    return firstValue(tags, 'd');
  },
};
