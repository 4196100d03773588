import { nip19 } from 'nostr-tools';
import { expect, test } from 'vitest';
import { personIn } from './personIn.ts';

const pubkey = 'ab'.repeat(32);
const npub = nip19.npubEncode(pubkey);
const nprofile = nip19.nprofileEncode({ pubkey, relays: ['wss://relay.example'] });

test.each([npub, `${npub} \n`, nprofile])('%s is a person', (text) => {
  expect(personIn(text)).toBe(pubkey);
});

test.each([
  `nostr:${npub}`,
  ` ${npub}`,
  `Ask ${npub}`,
  `${npub} knows`,
  npub.slice(0, -1),
  nip19.noteEncode(pubkey),
  `npub1${'q'.repeat(30_000)}`,
  '',
])('%s stays a text', (text) => {
  expect(personIn(text)).toBeUndefined();
});
