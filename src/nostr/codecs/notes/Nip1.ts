/** Notes and profiles: https://github.com/nostr-protocol/nips/blob/master/01.md */
import { Event, type EventDraft } from '../../Event.ts';
import type { Signer } from '../../Signer.ts';
import { PROFILE } from '../../signedKinds.ts';
import { allValues, expectKind, firstValue, tagsNamed } from '../reading.ts';
import { Nip10, type Thread } from './Nip10.ts';

export interface Note {
  noteId: string;
  pubkey: string;
  createdAt: number;
  thread: Thread;
  content: string;
  hashTags?: string[];
  quoteRepostId?: string;
  /** Empty outside of relay groups. */
  groupId: string;
}

const NOTE = 1;
const GROUP_NOTE = 11;
const GROUP_REPLY = 12;

export const Nip1 = {
  decodeNote(event: Event): Note {
    expectKind(event, 'nip1', NOTE, GROUP_NOTE, GROUP_REPLY);
    return {
      noteId: event.id,
      pubkey: event.pubkey,
      createdAt: event.createdAt,
      thread: Nip10.fromTags(event.tags),
      content: event.content,
      hashTags: Nip1.hashTags(event.tags),
      quoteRepostId: Nip1.quoteRepostId(event.tags),
      groupId: Nip1.groupId(event.tags),
    };
  },

  hashTags(tags: string[][]): string[] {
    return allValues(tags, 't');
  },

  quoteRepostId(tags: string[][]): string | undefined {
    return firstValue(tags, 'q');
  },

  groupId(tags: string[][]): string {
    return firstValue(tags, 'h') ?? '';
  },

  /** The pictures by their shortcodes. */
  emojiTags(tags: string[][]): Map<string, string> {
    const emojis = tagsNamed(tags, 'emoji').filter((tag) => tag.length > 2);
    return new Map(emojis.map(([, shortcode = '', url = '']) => [shortcode, url]));
  },

  /** The content is a profile in JSON. */
  setMetadata(profile: Omit<EventDraft, 'kind'>, signer: Signer): Promise<Event> {
    return Event.from({ kind: PROFILE, ...profile }, signer);
  },
};
