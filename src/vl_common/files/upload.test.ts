import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, expect, onTestFinished, vi } from 'vitest';
import { s3Access } from '../../../dev/files/s3Signature.ts';
import { test } from '../../../tests/clients/clients.ts';
import type { Person } from '../../../tests/clients/Person.ts';
import { put } from '../../chatcore/common/database/recordType.ts';
import { FileServerModel, FileServerType, newFileServer } from './FileServerModel.ts';
import { generateMultiSampleFileKey } from './generateMultiSampleFileKey.ts';
import { uploadBlossom } from './servers/uploadBlossom.ts';
import { UploadManager } from './UploadManager.ts';

const photo = new File(['a photo'], 'ann.jpeg', { type: 'image/jpeg' });
const { nip96, blossom, filedrop, minio } = FileServerType;

afterEach(() => void vi.restoreAllMocks());

const read = (file: Blob) => file.text();

/** Uploads with these servers, tried in this order, and reads the file from where its link leads. */
async function upload({ client, core }: Person, ...servers: FileServerModel[]) {
  const files = client.filesOf(core);
  vi.spyOn(files.fileServers, 'currentUploadCandidates').mockResolvedValue(servers);
  vi.spyOn(console, 'info').mockReturnValue();
  const link = await files.uploads.uploadFile(photo, 'image');
  return { link, text: await files.imageCache.getSingleFile(link, read, { kind: 'photo' }) };
}

/** A server that gives the same answer to everything, with its own address for HOST. */
async function answering(status: number, body: string): Promise<string> {
  const server = createServer(({ headers }, response) =>
    response.writeHead(status).end(body.replace('HOST', headers.host ?? '')),
  );
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void server.close());
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

test('a file comes back from every kind of server, whatever the first one does', async ({
  ann,
  peers,
}) => {
  const dead = newFileServer({ type: blossom, url: 'http://127.0.0.1:9' });
  const refusing = newFileServer({ type: filedrop, url: await answering(507, 'No space left') });
  const lying = newFileServer({ type: blossom, url: await answering(200, '{"url":null}') });
  for (const type of [nip96, blossom, filedrop]) {
    const good = newFileServer({ type, url: peers.fileUrl });
    const { link, text } = await upload(ann, dead, refusing, lying, good);
    expect(new URL(link).port).toBe(new URL(peers.fileUrl).port);
    expect(text).toBe('a photo');
  }
  await expect(upload(ann, lying, refusing)).rejects.toThrow('No space left');
});

test('a NIP-96 server says only once where it takes files', async ({ ann, peers }) => {
  const asked = vi.spyOn(ann.client.host.connections, 'httpFetch');
  const server = newFileServer({ type: nip96, url: peers.fileUrl });
  for (const _ of [1, 2]) await upload(ann, server);
  expect(asked.mock.calls.filter(([url]) => url.endsWith('nip96.json'))).toHaveLength(1);
});

const clocks = 'a file server takes files from a device whose clock is %i hours ahead';
test.for([1, -1])(clocks, async (hours, { ann, peers }) => {
  const { client, signer } = ann;
  const { connections, threads } = client.host;
  const { sha256Hex } = threads.runAlgorithmTask;
  const needs = {
    ...connections,
    sha256Hex,
    signer,
    signal: new AbortController().signal,
    nip96Servers: new Map(),
  };
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + hours * 3_600_000 });
  const uploading = uploadBlossom(peers.fileUrl, photo, needs);
  vi.useRealTimers();
  expect(await uploading).toMatch(/^http/);
});

test.for([
  ['nip96', '{"api_url":"http://HOST","status":"success","nip94_event":{"tags":[["url",""]]}}'],
  ['blossom', '{"url":"pending"}'],
  ['filedrop', '{"url":null,"delete":"https://files.example/delete/1"}'],
  ['filedrop', '{"data":{"id":1},"delete":"https://files.example/delete/1"}'],
  ['nip96', '[]'],
] as const)('a file is not uploaded when a %s server answers with %s', async (given, { ann }) => {
  const [type, body] = given;
  const url = await answering(200, body);
  await expect(upload(ann, newFileServer({ type: FileServerType[type], url }))).rejects.toThrow(
    /gives no link|^Unable to connect to the file storage server.$/,
  );
});

test('a hosted circle keeps the files of its members, and only they can open them', async ({
  ann,
  peers,
}) => {
  peers.tenants.create('family', { name: 'Family', invitationCode: 'aunts' });
  await ann.acceptInvitation('aunts');
  await vi.waitFor(async () => expect(await ann.core.accountCircle.getCircle()).toBeDefined());
  const files = ann.client.filesOf(ann.core);
  const [own, standard] = await files.fileServers.currentUploadCandidates();
  expect([own?.type, standard?.type]).toEqual([minio, filedrop]);
  const link = await files.uploadPicture(photo);
  expect(link).toMatch(/^s3:\/\/circles\/.*images\/[0-9a-f]{64}\.jpeg$/);
  expect(await files.uploadPicture(photo)).toBe(link);

  const sent = vi.spyOn(ann.client.host.connections, 'httpUpload');
  const voice = new File(['hello'], 'hello.webm');
  await UploadManager.uploadFile(files, { fileId: '1', file: voice, type: 'voice' });
  const answers = await Promise.all(sent.mock.results.map(({ value }) => value));
  expect(sent.mock.calls.map(([url]) => new URL(url).search)).toEqual(['', '?tagging']);
  expect(answers.map(({ status }) => status)).toEqual([200, 200]);

  const asked = vi.spyOn(ann.core.circle.needs, 'httpFetch');
  expect(await files.imageCache.getSingleFile(link, read, { kind: 'photo' })).toBe('a photo');
  expect(asked).not.toHaveBeenCalled();
  await ann.client.host.files.remove('accounts');
  expect(await files.imageCache.getSingleFile(link, read, { kind: 'photo' })).toBe('a photo');
  expect(asked).toHaveBeenCalled();
});

test('others open what somebody keeps on storage of their own, which is only for the circle it was chosen in', async ({
  ann,
  bob,
  peers,
}) => {
  const { fileServers, uploads } = ann.client.filesOf(ann.core);
  const storage = newFileServer({
    type: minio,
    url: peers.fileUrl,
    accessKey: s3Access.accessKeyId,
    secretKey: s3Access.secretAccessKey,
    bucketName: s3Access.publicBucket,
  });
  await fileServers.create(storage);
  ann.core.circleConfig.saveConfig({ selectedFileServerUrl: storage.url });
  const link = await uploads.uploadFile(photo, 'image');
  expect(link).toMatch(`${peers.fileUrl}/${s3Access.publicBucket}/images/`);
  expect(
    await bob.client.filesOf(bob.core).imageCache.getSingleFile(link, read, { kind: 'photo' }),
  ).toBe('a photo');

  const kindOfFirst = async () => {
    const [first] = await ann.client.filesOf(ann.core).fileServers.currentUploadCandidates();
    return first?.type;
  };
  await ann.enterCircle(`${peers.relayUrl}/other`);
  expect(await kindOfFirst()).toBe(filedrop);
  await ann.enterCircle(peers.relayUrl);
  expect(await kindOfFirst()).toBe(minio);
});

test('a chosen server is the only one, until it is gone', async ({ ann, peers }) => {
  const { fileServers } = ann.client.filesOf(ann.core);
  const url = 'https://files.example';
  await fileServers.create(newFileServer({ type: blossom, url }));
  ann.core.circleConfig.saveConfig({ selectedFileServerUrl: url });
  const addresses = async () =>
    (await fileServers.currentUploadCandidates()).map((server) => server.url);
  expect(await addresses()).toEqual([url]);
  const [stored] = await fileServers.fetch();
  await fileServers.delete(stored?.id ?? 0);
  expect(await addresses()).toEqual([peers.fileUrl]);
  expect(ann.core.circleConfig.current.value.selectedFileServerUrl).toBe('');
});

test('a server of a type that only newer versions know is taken for a NIP-96 server', async ({
  ann,
}) => {
  const { fileServers } = ann.client.filesOf(ann.core);
  const server = newFileServer({ type: minio, url: 'https://files.example' });
  await ann.core.circle.database.write(put(FileServerModel, { ...server, type: 7 }));
  expect(await fileServers.fetch()).toMatchObject([{ type: nip96 }]);
});

test("what cannot be known of a circle's own storage holds up no file", async ({ ann, peers }) => {
  const { fileServers } = ann.client.filesOf(ann.core);
  const config = { bucket: 'b', region: '', accessKeyId: 'a', secretAccessKey: 's' };
  const load = vi.spyOn(ann.core.accountCircle, 'loadS3ConfigFromCircleDB');
  load.mockResolvedValue({ ...config, endpointUrl: 'files.example' });
  vi.spyOn(console, 'warn').mockReturnValue();
  const [server] = await fileServers.currentUploadCandidates();
  expect(server?.url).toBe(peers.fileUrl);
});

test('a file of a message is uploaded once', async ({ ann }) => {
  const files = ann.client.filesOf(ann.core);
  const upload = vi
    .spyOn(files.uploads, 'uploadFile')
    .mockImplementation(async (_, __, options) => {
      options?.onProgress?.(0.5);
      return 'https://files.example/1';
    });
  upload.mockRejectedValueOnce(new Error('offline'));
  const file = { fileId: '1', file: photo, type: 'image' } as const;
  const progress = UploadManager.getUploadProgress(files, '1');
  await expect(UploadManager.uploadFile(files, file)).rejects.toThrow('offline');
  await Promise.all([1, 2].map(() => UploadManager.uploadFile(files, file)));
  expect(upload).toHaveBeenCalledTimes(2);
  expect(progress.value).toBe(0.5);
});

test('files are told apart by their size and what lies at ten places', async () => {
  const letters = 'abcdefghij'.repeat(500).split('');
  const key = (text: string) => generateMultiSampleFileKey(new Blob([text]));
  const first = await key(letters.join(''));
  expect(first).toMatch(/^[0-9a-f]{64}$/);
  expect(await key(letters.with(4950, '!').join(''))).not.toBe(first);
  expect(await key(letters.with(300, '!').join(''))).toBe(first);
  expect(await key(`${letters.join('')}k`)).not.toBe(first);
  expect(await key('')).toBe('');
  vi.spyOn(Blob.prototype, 'arrayBuffer').mockRejectedValue(new Error('The file is gone'));
  expect(await key('a')).not.toBe(await key('a'));
});
