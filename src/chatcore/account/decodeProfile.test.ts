import { expect, test } from 'vitest';
import { Nip19 } from '../../nostr/codecs/identifiers/Nip19.ts';
import { decodeProfile } from './decodeProfile.ts';

const ANN = 'ab'.repeat(32);
const npub = Nip19.encodePubkey(ANN);
const nprofile = Nip19.encodeShareableEntity(ANN, ['wss://relay']);

test.for([
  [npub, { pubkey: ANN, relays: [] }],
  [`nostr:${npub}`, { pubkey: ANN, relays: [] }],
  [`nostr:${nprofile}`, { pubkey: ANN, relays: ['wss://relay'] }],
  [npub.slice(0, -1), undefined],
  [Nip19.encodeNote(ANN), undefined],
  ['', undefined],
] as const)('"%s"', ([text, profile]) => {
  expect(decodeProfile(text)).toEqual(profile);
});
