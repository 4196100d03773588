import { expect, test } from 'vitest';
import { NostrWalletConnection } from './NostrWalletConnection.ts';

test.for([
  [
    'nostr+walletconnect://key?relay=wss%3A%2F%2Fa&relay=wss://b&secret=s&lud16=ann@example.org',
    { relays: ['wss://a', 'wss://b'], lud16: 'ann@example.org' },
  ],
  ['nostr+walletconnect://key', { relays: [] }],
  ['https://key?relay=wss://a', undefined],
] as const)('%s', ([uri, connection]) => {
  expect(NostrWalletConnection.fromURI(uri)).toEqual(connection);
});
