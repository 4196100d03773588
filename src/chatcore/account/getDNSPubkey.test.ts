import { expect, test, vi } from 'vitest';
import { getDNSPubkey } from './getDNSPubkey.ts';

const KEY = 'ab'.repeat(32);

test.for([
  [200, `{"names":{"a&b":"${KEY}"}}`, KEY],
  [404, `{"names":{"a&b":"${KEY}"}}`, undefined],
  [200, '{"names":{"a&b":"npub"}}', undefined],
  [200, '{}', undefined],
  [200, 'Hello', undefined],
] as const)('%i %s', async ([status, body, pubKey]) => {
  const httpFetch = vi.fn(async (_url: string) => new Response(body, { status }));
  expect(await getDNSPubkey('a&b', 'example.org', { httpFetch })).toBe(pubKey);
  expect(httpFetch.mock.lastCall?.[0]).toBe(
    'https://example.org/.well-known/nostr.json?name=a%26b',
  );
});
