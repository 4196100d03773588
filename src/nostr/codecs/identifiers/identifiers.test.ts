import { bech32 } from '@scure/base';
import { naddrEncode, neventEncode } from 'nostr-tools/nip19';
import { expect, test } from 'vitest';
import examples from '../../vectors/bech32.json' with { type: 'json' };
import { Nip19 } from './Nip19.ts';
import { Nip33 } from './Nip33.ts';

const none = { text: '', hex: '' };
const KEY = 'ab'.repeat(32);
const [npub = none, nsec = none] = examples.pairs;
const nothing = { prefix: '', special: '', relays: [] };

test('keys have the published forms', () => {
  expect(Nip19.encodePubkey(npub.hex)).toBe(npub.text);
  expect(Nip19.decodePubkey(npub.text.toUpperCase())).toBe(npub.hex);
  expect(Nip19.encodePrivkey(nsec.hex)).toBe(nsec.text);
  expect(Nip19.decodePrivkey(nsec.text)).toBe(nsec.hex);
  expect(Nip19.decodeNote(Nip19.encodeNote(KEY))).toBe(KEY);
});

test('what is no such key gives nothing, and a damaged private key an error', () => {
  expect(Nip19.encodePubkey('xyz')).toBe('');
  expect(Nip19.decodePrivkey(npub.text)).toBe('');
  const short = bech32.encodeFromBytes('npub', new Uint8Array(31));
  for (const text of [nsec.text, short, `N${npub.text.slice(1)}`, npub.text.slice(0, -1), '']) {
    expect(Nip19.decodePubkey(text)).toBe('');
  }
  expect(() => Nip19.decodePrivkey(nsec.text.replace('q', 'p'))).toThrow(/^This key is damaged$/);
});

test('reads and writes profiles with their relays', () => {
  const { text, pubkey, relays } = examples.nprofile;
  const profile = { prefix: 'nprofile', special: pubkey, relays };
  expect(Nip19.decodeShareableEntity(text)).toEqual(profile);
  const written = Nip19.encodeShareableEntity(pubkey, [...relays, `wss://${'x'.repeat(250)}`]);
  expect(written).toBe(text);
});

test('reads what other clients write about events', () => {
  const relays = ['wss://a.example', 'wss://b.example'];
  const event = neventEncode({ id: KEY, relays, author: KEY, kind: 1 });
  expect(Nip19.decodeShareableEntity(event)).toEqual({
    ...{ prefix: 'nevent', special: KEY, relays, author: KEY, kind: 1 },
  });
  const article = naddrEncode({ identifier: 'Übergänge', pubkey: KEY, kind: 30023, relays });
  expect(Nip19.decodeShareableEntity(article)).toEqual({
    ...{ prefix: 'naddr', special: 'Übergänge', relays, author: KEY, kind: 30023 },
  });
});

test.for([
  ['an unknown record', [9, 1, 7], { ...nothing, prefix: 'nevent' }],
  ['a short kind', [3, 3, 0, 0, 1], nothing],
  ['a value that is cut off', [0, 32, 1, 2], nothing],
  ['a record without a length', [0], nothing],
] as const)('survives %s', ([, bytes, entity]) => {
  const text = bech32.encodeFromBytes('nevent', Uint8Array.from(bytes));
  expect(Nip19.decodeShareableEntity(text)).toEqual(entity);
});

test('an identifier may hold colons', () => {
  const coordinates = { kind: 30009, pubkey: KEY, identifier: 'badge:gold' };
  expect(Nip33.getEventCoordinates(['a', `30009:${KEY}:badge:gold`])).toEqual(coordinates);
  const withRelay = Nip33.getEventCoordinates(['a', `30009:${KEY}:`, 'wss://a.example']);
  expect(withRelay).toEqual({ ...coordinates, identifier: '', relay: 'wss://a.example' });
});

test.for([[['e', `1:${KEY}:x`]], [['a']], [['a', `1:${KEY}`]], [['a', `one:${KEY}:x`]]])(
  '%j names no event',
  ([tag]) => {
    expect(() => Nip33.getEventCoordinates(tag ?? [])).toThrow();
  },
);
