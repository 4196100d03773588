import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, expect, onTestFinished, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { encryptFile } from '../../chatcore/common/thread/fileEncryption.ts';
import { FileServerType, newFileServer } from './FileServerModel.ts';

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
  const never = Array.from({ length: 10 }, (_, i) => imageCache.getSingleFile(`${url}/${i}`, read));
  const failures = Promise.allSettled(never);
  await vi.waitFor(() => expect(requests).toHaveBeenCalledTimes(10));
  const wanted = imageCache.getSingleFile(`${url}/photo`, read);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await wanted).toBe('a photo');
  await vi.advanceTimersByTimeAsync(50_000);
  expect((await failures).map(({ status }) => status)).toEqual(Array(10).fill('rejected'));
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

test('a file that never ends is given up', async ({ ann }) => {
  const { imageCache } = ann.client.filesOf(ann.core);
  const { url } = await serve((_, response) => {
    const send = () => {
      while (response.writable && response.write(MEGABYTE));
    };
    response.on('drain', send);
    send();
  });
  await expect(imageCache.getSingleFile(url, read)).rejects.toThrow();
});
