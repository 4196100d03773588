import type { Note } from '../../nostr/codecs/notes/Nip1.ts';
import type { Thread } from '../../nostr/codecs/notes/Nip10.ts';
import type { Reposts } from '../../nostr/codecs/notes/Nip18.ts';
import type { Reactions } from '../../nostr/codecs/notes/Nip25.ts';
import { Unreadable } from '../../nostr/Unreadable.ts';
import { newRecord, type RecordWith, recordType } from '../common/database/recordType.ts';

/** In letters, with all that it names. It is an emoji, and each time a message is shown its reactions are read. */
const LONGEST_REACTION = 2000;

/** A note, a repost or a reaction, and what others have done with it. */
export const NoteDBISAR = recordType(
  'NoteDBISAR',
  'noteId',
  {
    noteId: 'text',
    /** The relay group that it was written in. */
    groupId: 'text',
    author: 'text',
    /** In seconds. */
    createAt: 'integer',
    content: 'text',
    /** The first note of its thread, and the one it answers. */
    root: 'text',
    rootRelay: 'text',
    reply: 'text',
    replyRelay: 'text',
    mentions: 'texts',
    pTags: 'texts',
    hashTags: 'texts',
    /** The note came in a private message. */
    private: 'truth',

    /** What it passes on, speaks about, or reacts to. */
    repostId: 'text',
    quoteRepostId: 'text',
    reactedId: 'text',
    reactedKind: 'text',
    emojiShortcode: 'text',
    emojiURL: 'text',
    /** The message that it reacts to knows of it. */
    findEvent: 'truth',

    replyEventIds: 'texts',
    replyCount: 'integer',
    replyCountByMe: 'integer',
    repostEventIds: 'texts',
    repostCount: 'integer',
    repostCountByMe: 'integer',
    quoteRepostEventIds: 'texts',
    quoteRepostCount: 'integer',
    quoteRepostCountByMe: 'integer',
    reactionEventIds: 'texts',
    reactionCount: 'integer',
    reactionCountByMe: 'integer',
    /** The paid invoices. */
    zapEventIds: 'texts',
    zapCount: 'integer',
    zapCountByMe: 'integer',
    /** In satoshis. */
    zapAmount: 'integer',
    zapAmountByMe: 'integer',
  },
  { indexes: [['findEvent', 'reactedId']] },
);
export type NoteDBISAR = RecordWith<typeof NoteDBISAR.fields>;

export function noteDBFromNote(note: Note): NoteDBISAR {
  const { noteId, groupId, pubkey, createdAt, content, thread } = note;
  const { hashTags = [], quoteRepostId = '' } = note;
  const { root, reply, mentions = [] } = thread;
  return newRecord(NoteDBISAR, {
    noteId,
    groupId,
    author: pubkey,
    createAt: createdAt,
    content,
    root: root.eventId,
    rootRelay: root.relayURL,
    reply: reply?.eventId ?? '',
    replyRelay: reply?.relayURL ?? '',
    mentions: mentions.map(({ eventId }) => eventId),
    pTags: peopleIn(thread),
    hashTags,
    quoteRepostId,
  });
}

export function noteDBFromReposts(repost: Reposts): NoteDBISAR {
  const { eventId, pubkey, createAt, content, repostId, thread } = repost;
  const pTags = peopleIn(thread);
  return newRecord(NoteDBISAR, {
    noteId: eventId,
    author: pubkey,
    createAt,
    content,
    pTags,
    repostId,
  });
}

/** Fails as `Unreadable` when it is too long to be a reaction. */
export function noteDBFromReactions(reaction: Reactions): NoteDBISAR {
  if (JSON.stringify(reaction).length > LONGEST_REACTION)
    throw new Unreadable('Nobody reacts at such length');
  const { id, pubkey, createAt, content, reactedId, reactedKind = '', emoji, thread } = reaction;
  return newRecord(NoteDBISAR, {
    noteId: id,
    author: pubkey,
    createAt,
    content,
    pTags: peopleIn(thread),
    reactedId,
    reactedKind,
    emojiShortcode: emoji?.shortcode ?? '',
    emojiURL: emoji?.url ?? '',
  });
}

/** An empty tag names nobody. */
function peopleIn({ pTags = [] }: Thread): string[] {
  return pTags.flatMap(({ pubkey }) => pubkey || []);
}
