import { parse } from 'nostr-tools/nip10';
import { expect, test } from 'vitest';
import { Nip10 } from './Nip10.ts';

const nothing = { eventId: '', relayURL: '', marker: '' };
const root = { eventId: 'A', relayURL: '', marker: 'root' };

test.for([
  {
    name: 'marked references',
    tags: [
      ['e', 'B', 'wss://b', 'reply'],
      ['e', 'C', 'wss://c', 'mention'],
      ['e', 'A', '', 'root'],
      ['p', 'Ann'],
      ['p', 'Bob', 'wss://bob'],
    ],
    thread: {
      root,
      reply: { eventId: 'B', relayURL: 'wss://b', marker: 'reply' },
      mentions: [{ eventId: 'C', relayURL: '', marker: 'mention' }],
      pTags: [
        { pubkey: 'Ann', relayURL: '' },
        { pubkey: 'Bob', relayURL: 'wss://bob' },
      ],
    },
  },
  {
    name: 'references by their place',
    tags: [
      ['e', 'A', 'wss://a'],
      ['e', 'B'],
      ['e', 'C', '', 'unknown'],
    ],
    thread: {
      root,
      reply: { eventId: 'C', relayURL: '', marker: 'reply' },
      mentions: [],
      pTags: [],
    },
  },
  {
    name: 'a lone reply, which is to the root',
    tags: [['e', 'A', 'wss://a', 'reply']],
    thread: { root: { ...root, relayURL: 'wss://a' }, mentions: [], pTags: [] },
  },
  {
    name: 'no references',
    tags: [['t', 'A']],
    thread: { root: nothing, reply: nothing, mentions: [], pTags: [] },
  },
])('$name', ({ tags, thread }) => {
  expect(Nip10.fromTags(tags)).toEqual(thread);
});

test('other clients read what is written', () => {
  const reply = { eventId: 'b'.repeat(64), relayURL: 'wss://b', marker: 'reply' };
  const thread = {
    root: Nip10.rootTag('a'.repeat(64)),
    reply,
    pTags: [{ pubkey: 'c'.repeat(64), relayURL: '' }],
  };
  const tags = Nip10.toTags(thread);
  expect(Nip10.fromTags(tags)).toEqual({ ...thread, mentions: [] });
  expect(parse({ tags })).toMatchObject({
    root: { id: thread.root.eventId },
    reply: { id: reply.eventId, relays: ['wss://b'] },
    profiles: [{ pubkey: 'c'.repeat(64) }],
  });
});

test('a thread without a root still writes one, and no reply', () => {
  expect(Nip10.toTags(Nip10.fromTags([]))).toEqual([['e', '', '', '']]);
});
