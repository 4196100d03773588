import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, expect, onTestFinished, vi } from 'vitest';
import { s3Access } from '../../../../dev/files/s3Signature.ts';
import { test } from '../../../../tests/clients/clients.ts';
import { FileServerType, newFileServer } from '../FileServerModel.ts';
import { checkFileServer } from './checkFileServer.ts';

const { accessKeyId, secretAccessKey, publicBucket, bucket } = s3Access;
const { minio, nip96 } = FileServerType;
const right = { accessKey: accessKeyId, secretKey: secretAccessKey, bucketName: publicBucket };
const needs = { httpFetch: fetch, signal: new AbortController().signal };

afterEach(() => void vi.useRealTimers());

/** How the check ends: with the name of a failure, or with nothing. */
const check = (server: Parameters<typeof newFileServer>[0]) =>
  checkFileServer(newFileServer(server), needs).catch(({ name }) => name);

test.for([
  ['a bucket that everybody may read', {}, undefined],
  ['a private bucket', { bucketName: bucket }, 'PrivateStorageError'],
  ['no such bucket', { bucketName: 'nothing' }, 'NoBucketError'],
  ['a wrong secret key', { secretKey: 'wrong' }, 'StorageKeysError'],
  ['an unknown access key', { accessKey: 'wrong' }, 'StorageKeysError'],
] as const)('storage with %s: %j %s', async ([, change, failure], { peers }) => {
  expect(await check({ type: minio, url: peers.fileUrl, ...right, ...change })).toBe(failure);
});

test('a NIP-96 server has to be one', async ({ peers }) => {
  expect(await check({ type: nip96, url: peers.fileUrl })).toBeUndefined();
  const other = createServer((_, response) => response.end('<html>Welcome</html>'));
  const url = await listen(other);
  expect(await check({ type: nip96, url })).toBe('NoNip96ServerError');
  expect(await check({ type: minio, url, ...right })).toBe('PrivateStorageError');
});

test.for([minio, nip96])('a server of kind %i that is silent, or not there', async (type) => {
  const requests = vi.fn();
  const url = await listen(createServer(requests));
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const silence = check({ type, url, ...right });
  await vi.waitFor(() => expect(requests).toHaveBeenCalled());
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await silence).toBe('UnreachableFileServerError');
  const gone = 'http://127.0.0.1:9';
  expect(await check({ type, url: gone, ...right })).toBe('UnreachableFileServerError');
});

async function listen(server: ReturnType<typeof createServer>): Promise<string> {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}
