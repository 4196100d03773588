import { createServer, type RequestListener, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, expect, onTestFinished, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import type { Person } from '../../../tests/clients/Person.ts';
import { AboutRelays } from '../../chatcore/common/network/AboutRelays.ts';
import { encryptFile } from '../../chatcore/common/thread/fileEncryption.ts';
import { FileServerType, newFileServer } from './FileServerModel.ts';
import { checkFileServer } from './servers/checkFileServer.ts';
import { sendFile } from './servers/sendFile.ts';

const MEGABYTE = new Uint8Array(2 ** 20);
const photo = new File(['a photo'], 'ann.jpeg', { type: 'image/jpeg' });

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const read = (file: Blob) => file.text();

async function serve(answer: RequestListener) {
  const requests = vi.fn(answer);
  const server = createServer(requests);
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, requests };
}

test.for(Object.entries(FileServerType))(
  'an upload leaves a silent %s server',
  async ([, type], { ann, peers }) => {
    const { uploads, fileServers } = ann.client.filesOf(ann.core);
    const silent = await serve(() => {});
    vi.spyOn(fileServers, 'currentUploadCandidates').mockResolvedValue([
      newFileServer({ type, url: silent.url, accessKey: 'a', secretKey: 'b', bucketName: 'c' }),
      newFileServer({ type: FileServerType.filedrop, url: peers.fileUrl }),
    ]);
    const log = vi.spyOn(console, 'info').mockReturnValue();
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const upload = uploads.uploadFile(photo, 'image');
    await vi.waitFor(() => expect(silent.requests).toHaveBeenCalled());
    await vi.waitFor(async () => {
      await vi.advanceTimersByTimeAsync(60_000);
      expect(log).toHaveBeenCalled();
    });
    expect(new URL(await upload).port).toBe(new URL(peers.fileUrl).port);
  },
);

test('pictures that never come keep no others waiting', async ({ ann }) => {
  const { imageCache } = ann.client.filesOf(ann.core);
  const { url, requests } = await serve(({ url: path }, response) => {
    if (path === '/photo') response.end('a photo');
  });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const fetch = (name: string | number) =>
    imageCache.getSingleFile(`${url}/${name}`, read, { kind: 'photo' });
  const never = [1, 2, 3, 4].map(fetch);
  const failures = Promise.allSettled(never);
  await vi.waitFor(() => expect(requests).toHaveBeenCalledTimes(4));
  const wanted = fetch('photo');
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await wanted).toBe('a photo');
  await vi.advanceTimersByTimeAsync(50_000);
  expect((await failures).map(({ status }) => status)).toEqual(Array(4).fill('rejected'));
});

test('a picture whose connection dies halfway comes over a new one', async ({ ann }) => {
  const { imageCache } = ann.client.filesOf(ann.core);
  const { url, requests } = await serve((_, response) => {
    if (requests.mock.calls.length === 1) response.write('a pho');
    else response.end('a photo');
  });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const picture = imageCache.getSingleFile(`${url}/1`, read, { kind: 'photo' });
  await vi.waitFor(() => expect(requests).toHaveBeenCalled());
  await vi.advanceTimersByTimeAsync(25_000);
  expect(await picture).toBe('a photo');
});

test('a server that has no picture at first has one later', async ({ ann }) => {
  const { imageCache, pictures } = ann.client.filesOf(ann.core);
  const key = 'a1'.repeat(32);
  const locked = await encryptFile(photo, key);
  const answers = ['Busy', new Uint8Array(await locked.arrayBuffer())];
  const { url } = await serve((_, response) => response.end(answers.shift()));
  const show = () => pictures.show({ url, decryptKey: key }).address;
  await expect(show()).rejects.toThrow();
  expect(await show()).toMatch(/^blob:/);
  expect(await imageCache.getCacheFile(url)).toBeDefined();
});

test('what people see now comes first, and what they have left behind does not come at all', async ({
  ann,
}) => {
  const { pictures } = ann.client.filesOf(ann.core);
  const arrivals: (() => void)[] = [];
  const asked: string[] = [];
  const { url } = await serve(({ url: path = '' }, response) => {
    asked.push(path.slice(1));
    arrivals.push(() => response.end('a photo'));
  });
  const show = (i: number) => pictures.show({ url: `${url}/${i}` });
  const passed = [1, 2, 3, 4, 5, 6, 7].map(show);
  await vi.waitFor(() => expect(asked).toHaveLength(4));
  for (const { leave, address } of passed) {
    address.catch(() => {});
    leave();
  }
  const seen = [8, 9, 6].map(show);
  const shown = Promise.all(seen.map(({ address }) => address));
  await vi.waitFor(() => {
    for (const arrive of arrivals.splice(0)) arrive();
    expect(asked).toHaveLength(7);
  });
  for (const arrive of arrivals) arrive();
  await shown;
  expect(asked.slice(0, 4).sort()).toEqual(['1', '2', '3', '4']);
  expect(asked.slice(4)).toEqual(['6', '9', '8']);
});

/** Sends as long as somebody listens. `tell` gets the length of each part. */
function sendWithoutEnd(response: ServerResponse, tell: (length: number) => void): void {
  const send = () => {
    do tell(MEGABYTE.length);
    while (response.writable && response.write(MEGABYTE));
  };
  response.on('drain', send);
  send();
}

test.for([
  { what: 'a face without end', kind: 'face', most: 8, hours: 24 },
  { what: 'a photo without end', kind: 'photo', most: 20, hours: 24 },
  { what: 'a voice without end', kind: 'voice', most: 11, hours: 24 },
  { what: 'a photo that is lost', kind: 'photo', most: 0, hours: 1 },
] as const)('for $hours hours nobody asks again for $what', async (given, { ann, peers }) => {
  const { kind, most, hours } = given;
  let sent = 0;
  const { url, requests } = await serve((_, response) => {
    if (!most) return response.writeHead(404).end();
    sendWithoutEnd(response, (length) => {
      sent += length;
    });
  });
  const fetch = (isUrgent = false) =>
    ann.client.filesOf(ann.core).imageCache.getSingleFile(url, read, { kind, isUrgent });
  const expectRequests = async (count: number, isUrgent?: boolean) => {
    await expect(fetch(isUrgent)).rejects.toThrow(/too large|not there/);
    expect(requests).toHaveBeenCalledTimes(count);
  };
  await expectRequests(1);
  const onTheWay = 16;
  expect(sent / MEGABYTE.length).toBeLessThan(most + onTheWay);
  await ann.enterCircle(`${peers.relayUrl}/other`);
  await ann.enterCircle(peers.relayUrl);
  await expectRequests(1);
  await expectRequests(2, true);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + hours * 3_600_000 });
  await expectRequests(3);
});

test.for<[string, (url: string, { core }: Person) => Promise<unknown>]>([
  [
    'a relay says about itself',
    async (url, { core }) => {
      const { needs, work } = core.circle;
      const known = await new AboutRelays(needs, work).read(url.replace('http', 'ws'));
      if (!known) throw new Error('Nothing is known of it');
    },
  ],
  [
    'a file server says about itself',
    (url, { core }) => {
      const { needs, work } = core.circle;
      const server = newFileServer({ type: FileServerType.nip96, url });
      return checkFileServer(server, { ...needs, signal: work.signal });
    },
  ],
  [
    'a file server answers to a photo',
    (url, { core }) => {
      const { needs, work } = core.circle;
      const upload = { method: 'PUT', body: photo } as const;
      return sendFile(url, upload, { ...needs, signal: work.signal });
    },
  ],
])('nobody listens without end to what %s', async ([, ask], { ann }) => {
  let sent = 0;
  const { url } = await serve((_, response) =>
    sendWithoutEnd(response, (length) => {
      sent += length;
    }),
  );
  await expect(ask(url, ann)).rejects.toThrow();
  expect(sent / MEGABYTE.length).toBeLessThan(20);
});
