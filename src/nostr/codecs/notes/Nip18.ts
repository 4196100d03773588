/** Reposts, with or without words of one's own: https://github.com/nostr-protocol/nips/blob/master/18.md */
import type { Event } from '../../Event.ts';
import type { NostrTasks } from '../../NostrTasks.ts';
import { expectKind, hasTag, lastText } from '../reading.ts';
import { embeddedEvent } from './embeddedEvent.ts';
import { Nip1, type Note } from './Nip1.ts';
import { Nip10, type Thread } from './Nip10.ts';

export interface Reposts {
  eventId: string;
  pubkey: string;
  createAt: number;
  content: string;
  repostId: string;
  /** Only when the repost carries the note. */
  repostNote?: Note;
  thread: Thread;
}

export interface QuoteReposts {
  eventId: string;
  pubkey: string;
  createAt: number;
  content: string;
  quoteRepostId: string;
  thread: Thread;
  hashTags: string[];
}

const QUOTE = 1;
const REPOST = 6;

export const Nip18 = {
  async decodeReposts(event: Event, tasks: Pick<NostrTasks, 'isValid'>): Promise<Reposts> {
    expectKind(event, 'nip18', REPOST);
    const repostNote = await embeddedNote(event, tasks);
    return {
      eventId: event.id,
      pubkey: event.pubkey,
      createAt: event.createdAt,
      content: event.content,
      repostId: repostNote?.noteId ?? lastText(event.tags, 'e'),
      repostNote,
      thread: Nip10.fromTags(event.tags),
    };
  },

  decodeQuoteReposts(event: Event): QuoteReposts {
    expectKind(event, 'nip18', QUOTE);
    return {
      eventId: event.id,
      pubkey: event.pubkey,
      createAt: event.createdAt,
      content: event.content,
      quoteRepostId: lastText(event.tags, 'q'),
      thread: Nip10.fromTags(event.tags),
      hashTags: Nip1.hashTags(event.tags),
    };
  },

  hasQTag(event: Event): boolean {
    return hasTag(event.tags, 'q');
  },
};

async function embeddedNote(
  { content }: Event,
  tasks: Pick<NostrTasks, 'isValid'>,
): Promise<Note | undefined> {
  const event = await embeddedEvent(content, tasks);
  try {
    return event && Nip1.decodeNote(event);
  } catch {
    return undefined; // an event, but no note
  }
}
