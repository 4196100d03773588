/** Reactions: https://github.com/nostr-protocol/nips/blob/master/25.md */
import type { Event } from '../../Event.ts';
import { expectKind, lastTag, lastText, lastValue } from '../reading.ts';
import { Nip10, type Thread } from './Nip10.ts';

export interface EmojiReaction {
  shortcode: string;
  url: string;
}

export interface Reactions {
  id: string;
  pubkey: string;
  createAt: number;
  /** "+", "-", an emoji, or the shortcode of a custom one between colons. */
  content: string;
  reactedId: string;
  reactedKind?: string;
  emoji?: EmojiReaction;
  thread: Thread;
}

const REACTION = 7;

export const Nip25 = {
  decode(event: Event): Reactions {
    expectKind(event, 'nip25', REACTION);
    const { tags } = event;
    const [, shortcode = '', url] = lastTag(tags, 'emoji', 3);
    return {
      id: event.id,
      pubkey: event.pubkey,
      createAt: event.createdAt,
      content: event.content,
      reactedId: lastText(tags, 'e'),
      reactedKind: lastValue(tags, 'k'),
      emoji: url === undefined ? undefined : { shortcode, url },
      thread: Nip10.fromTags(tags),
    };
  },
};
