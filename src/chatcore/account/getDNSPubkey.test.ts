import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test, vi } from 'vitest';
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
  expect(await getDNSPubkey('A&b', 'example.org', { httpFetch })).toBe(pubKey);
  expect(httpFetch.mock.lastCall?.[0]).toBe(
    'https://example.org/.well-known/nostr.json?name=a%26b',
  );
});

test('a domain cannot send people on to another one', async () => {
  const server = createServer(({ url = '' }, response) => {
    if (url === '/elsewhere') response.end(`{"names":{"ann":"${KEY}"}}`);
    else response.writeHead(302, { location: '/elsewhere' }).end();
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void server.close());
  const { port } = server.address() as AddressInfo;
  const httpFetch = (_: string, request?: RequestInit) =>
    fetch(`http://127.0.0.1:${port}/`, request);
  expect(await getDNSPubkey('ann', 'example.org', { httpFetch })).toBeUndefined();
});
