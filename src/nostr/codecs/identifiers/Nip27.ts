/** People mentioned in a text: https://github.com/nostr-protocol/nips/blob/master/27.md */
import { Nip19 } from './Nip19.ts';
import { Nip21 } from './Nip21.ts';

/** A piece of a text, from `start` up to but not including `end`, that stands for somebody. */
export interface ProfileMention {
  start: number;
  end: number;
  pubkey: string;
  relays: string[];
}

/** In hex digits. A damaged link has less, or nothing. */
const KEY_LENGTH = 64;
/** The last part keeps out links that punctuation follows. */
const profileLink = /nostr:(nprofile|npub)[0-9a-zA-Z]{8,}(?=\s|$)/g;

export const Nip27 = {
  decodeProfileMention(text: string): ProfileMention[] {
    return [...text.matchAll(profileLink)].flatMap(({ 0: link, 1: type, index: start }) => {
      const span = { start, end: start + link.length };
      const identifier = Nip21.decode(link) ?? '';
      const { special: pubkey, relays } =
        type === 'npub'
          ? { special: Nip19.decodePubkey(identifier), relays: [] }
          : Nip19.decodeShareableEntity(identifier);
      return pubkey.length === KEY_LENGTH ? { ...span, pubkey, relays } : [];
    });
  },

  /** Puts links in the place of the mentions, which come in the order of the text. */
  encodeProfileMention(mentions: ProfileMention[], text: string): string {
    // From the end, so that the places of the others stay as they are.
    return mentions.reduceRight((changed, { start, end, pubkey, relays }) => {
      if (start < 0 || end < start || end > text.length) {
        throw new RangeError('The mention lies outside of the text');
      }
      const link = `nostr:${Nip19.encodeShareableEntity(pubkey, relays)}`;
      return changed.slice(0, start) + link + changed.slice(end);
    }, text);
  },
};
