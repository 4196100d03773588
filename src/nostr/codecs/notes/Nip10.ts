/** What an event answers to: https://github.com/nostr-protocol/nips/blob/master/10.md */
import { tagsNamed, tagValue } from '../reading.ts';

/** Empty texts stand for what an event leaves out. */
export interface ETag {
  eventId: string;
  relayURL: string;
  /** "root", "reply" or "mention". */
  marker: string;
}

export interface PTag {
  pubkey: string;
  relayURL: string;
}

export interface Thread {
  root: ETag;
  reply?: ETag;
  mentions?: ETag[];
  pTags?: PTag[];
}

const nothing: ETag = { eventId: '', relayURL: '', marker: '' };

export const Nip10 = {
  fromTags(tags: string[][]): Thread {
    let root = nothing;
    let reply = nothing;
    const mentions: ETag[] = [];
    for (const tag of tagsNamed(tags, 'e')) {
      const eventId = tagValue(tag);
      const [, , relayURL = '', marker] = tag;
      if (marker === 'root') root = { eventId, relayURL, marker };
      else if (marker === 'reply') reply = { eventId, relayURL, marker };
      else if (marker === 'mention') mentions.push({ eventId, relayURL: '', marker });
      // Without a marker the place counts: the first is the root, the last the reply.
      else if (!root.eventId) root = Nip10.rootTag(eventId);
      else reply = { eventId, relayURL: '', marker: 'reply' };
    }
    const pTags = tagsNamed(tags, 'p').map((tag) => ({
      pubkey: tagValue(tag),
      relayURL: tag[2] ?? '',
    }));
    if (!root.eventId && reply.eventId) {
      return { root: { ...reply, marker: 'root' }, mentions, pTags };
    }
    return { root, reply, mentions, pTags };
  },

  toTags({ root, reply, mentions = [], pTags = [] }: Thread): string[][] {
    const events = [root, ...(reply?.eventId ? [reply] : []), ...mentions];
    return [
      ...events.map(({ eventId, relayURL, marker }) => ['e', eventId, relayURL, marker]),
      ...pTags.map(({ pubkey, relayURL }) => ['p', pubkey, relayURL]),
    ];
  },

  rootTag(eventId: string): ETag {
    return { eventId, relayURL: '', marker: 'root' };
  },
};
