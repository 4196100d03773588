import { utf8ToBytes } from '@noble/hashes/utils.js';
import { bech32 } from '@scure/base';
import { expect, test, vi } from 'vitest';
import { askLightningService } from './askLightningService.ts';

const KEY = 'ab'.repeat(32);
const service = { allowsNostr: true, nostrPubkey: KEY, callback: 'https://example.org/pay' };
const code = (url: string) => bech32.encode('lnurl', bech32.toWords(utf8ToBytes(url)), false);

test.for([
  ['Ann@example.org', 'https://example.org/.well-known/lnurlp/ann'],
  [code('https://example.org/ann').toUpperCase(), 'https://example.org/ann'],
  [code('http://example.org/ann'), undefined],
  ['ann@', undefined],
  ['', undefined],
] as const)('"%s" is asked for at %s', async ([address, url]) => {
  const httpFetch = vi.fn(async (_url: string) => Response.json(service));
  const answer = await askLightningService(address, { httpFetch });
  expect(httpFetch.mock.lastCall?.[0]).toBe(url);
  expect(answer?.nostrPubkey).toBe(url && KEY);
});

test.for([
  [200, { ...service, allowsNostr: false }],
  [200, { ...service, nostrPubkey: 'npub' }],
  [404, { status: 'ERROR' }],
  [200, []],
] as const)('%i %j tells of no payments', async ([status, body]) => {
  const httpFetch = async () => Response.json(body, { status });
  expect(await askLightningService('ann@example.org', { httpFetch })).toBeUndefined();
});

test('a service that is busy may answer later', async () => {
  const httpFetch = async () => new Response('', { status: 503 });
  await expect(askLightningService('ann@example.org', { httpFetch })).rejects.toThrow();
});
