import { createHash } from 'node:crypto';
import { AwsClient } from 'aws4fetch';
import { type Event, generateSecretKey } from 'nostr-tools/pure';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { secondsNow } from '../relay/events.ts';
import { sign } from '../relay/TestClient.ts';
import { type Peers, startPeers } from '../startPeers.ts';

const key = generateSecretKey();
const bytes = new TextEncoder().encode('cipher text');
const hash = createHash('sha256').update(bytes).digest('hex');
let peers: Peers;

beforeAll(async () => {
  peers = await startPeers();
});
afterAll(() => peers.close());

function authorised(event: Event) {
  return { authorization: `Nostr ${Buffer.from(JSON.stringify(event)).toString('base64')}` };
}

function formWith(field: string): FormData {
  const form = new FormData();
  form.set(field, new File([bytes], 'a.jpg', { type: 'image/jpeg' }));
  return form;
}

async function upload(path: string, request: RequestInit) {
  return (await fetch(peers.fileUrl + path, request)).json();
}

const blossomTags = (x: string) => [
  ['t', 'upload'],
  ['x', x],
  ['expiration', String(secondsNow() + 600)],
];

test.for([
  {
    server: 'Blossom',
    send: async () => {
      const headers = authorised(sign(key, 24242, blossomTags(hash)));
      return (await upload('/upload', { method: 'PUT', body: bytes, headers })).url;
    },
  },
  {
    server: 'NIP-96',
    send: async () => {
      const information = await upload('/.well-known/nostr/nip96.json', {});
      const tags = [
        ['u', information.api_url],
        ['method', 'POST'],
        ['payload', hash],
      ];
      const headers = authorised(sign(key, 27235, tags));
      const answer = await upload('/nip96', { method: 'POST', body: formWith('file'), headers });
      return answer.nip94_event.tags[0][1];
    },
  },
  {
    server: 'file-drop',
    send: async () => (await upload('/upload', { method: 'POST', body: formWith('file') })).url,
  },
  {
    server: 'pomf',
    send: async () =>
      (await upload('/upload.php', { method: 'POST', body: formWith('files[]') })).files[0].url,
  },
])('$server gives back what it was given, whole and in part', async ({ send }) => {
  const url = await send();
  expect(await (await fetch(url)).text()).toBe('cipher text');
  const part = await fetch(url, { headers: { range: 'bytes=7-' } });
  expect([part.status, part.headers.get('content-range'), await part.text()]).toEqual([
    206,
    'bytes 7-10/11',
    'text',
  ]);
});

test('an authorisation for another file is refused', async () => {
  const headers = authorised(sign(key, 24242, blossomTags('0'.repeat(64))));
  const response = await fetch(`${peers.fileUrl}/upload`, { method: 'PUT', body: bytes, headers });
  expect(response.status).toBe(401);
});

test('S3 takes signed requests and presigned links, and forgets a circle’s files at once', async () => {
  const credentials = { accessKeyId: 'dev-access', secretAccessKey: 'dev-secret' };
  const client = new AwsClient({ ...credentials, service: 's3', region: 'us-east-1' });
  const object = `${peers.fileUrl}/circles/tenant-c1/images/${hash}.jpg`;
  const statusOf = async (request: RequestInit) => (await client.fetch(object, request)).status;
  expect(await statusOf({ method: 'HEAD' })).toBe(404);
  expect(await statusOf({ method: 'PUT', body: bytes })).toBe(200);

  const link = await client.sign(`${object}?X-Amz-Expires=900`, { aws: { signQuery: true } });
  expect(await (await fetch(link.url)).text()).toBe('cipher text');
  expect((await fetch(link.url.replace(/Signature=../, 'Signature=zz'))).status).toBe(403);

  expect(peers.files.clear('tenant-c1/')).toBe(1);
  expect(await statusOf({ method: 'HEAD' })).toBe(404);
});
