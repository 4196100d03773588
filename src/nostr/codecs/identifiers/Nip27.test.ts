import { parse } from 'nostr-tools/nip27';
import { expect, test } from 'vitest';
import { Nip19 } from './Nip19.ts';
import { Nip27 } from './Nip27.ts';

const ANN = 'ab'.repeat(32);
const BOB = 'cd'.repeat(32);
const npub = `nostr:${Nip19.encodePubkey(ANN)}`;
const nprofile = `nostr:${Nip19.encodeShareableEntity(BOB, ['wss://relay'])}`;

test('names become links, which every client finds again', () => {
  const mentions = [
    { start: 0, end: 4, pubkey: ANN, relays: ['wss://relay.example/'] },
    { start: 12, end: 16, pubkey: BOB, relays: [] },
  ];
  const text = Nip27.encodeProfileMention(mentions, '@Ann 😀 and @Bob');
  expect(text).toMatch(/^nostr:nprofile1\w+ 😀 and nostr:nprofile1\w+$/);
  const found = Nip27.decodeProfileMention(text);
  expect(found).toMatchObject(mentions.map(({ pubkey, relays }) => ({ pubkey, relays })));
  expect(found.map(({ start, end }) => text.slice(start, end))).toEqual(text.split(' 😀 and '));
  const references = [...parse(text)].filter(({ type }) => type === 'reference');
  expect(references).toMatchObject([{ pointer: { pubkey: ANN } }, { pointer: { pubkey: BOB } }]);
});

test.for([
  [`Hi ${npub}`, [{ start: 3, end: 72, pubkey: ANN, relays: [] }]],
  [`${nprofile}\nHi`, [{ start: 0, end: nprofile.length, pubkey: BOB, relays: ['wss://relay'] }]],
  [`${npub}, hi`, []],
  [`${nprofile.slice(0, -1)}`, []],
  [`${npub.slice(0, -1)}`, []],
  ['nostr:npub1234567', []],
  [npub.slice(6), []],
] as const)('"%s"', ([text, mentions]) => {
  expect(Nip27.decodeProfileMention(text)).toEqual(mentions);
});

test.for([
  [-1, 1],
  [2, 1],
  [0, 3],
])('no link goes from %i to %i', ([start = 0, end = 0]) => {
  const mention = { start, end, pubkey: ANN, relays: [] };
  expect(() => Nip27.encodeProfileMention([mention], 'Hi')).toThrow(RangeError);
});
