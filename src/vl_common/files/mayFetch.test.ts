import { expect } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { startGroup } from '../../../tests/clients/groups.ts';
import { FileServerType, newFileServer } from './FileServerModel.ts';
import { mayFetch, noteOpened, type SentFile } from './mayFetch.ts';

const theirs = 'https://files.eve.example/1';

test('members learn who reads their files only from people who write there, or tap', async ({
  ann,
  bob,
  cid,
  operator,
}) => {
  await startGroup(ann, [bob]);
  const [sender, stranger] = [bob.signer.publicKey, cid.signer.publicKey];
  ann.core.circleConfig.saveConfig({ selectedFileServerUrl: 'https://my.example/upload' });
  ann.core.groups.strangers.value = new Set([stranger]);
  const file = { url: theirs, sender, hasWritten: false };
  const files: [isFetched: boolean, changes: Partial<SentFile>][] = [
    [false, {}],
    [true, { hasWritten: true }],
    [true, { url: '' }],
    [true, { sender: ann.signer.publicKey }],
    [true, { url: 's3://circle/1' }],
    [true, { url: `${operator.fileServer.url}/1` }],
    [true, { url: 'https://cdn.my.example/1' }],
    [false, { url: 'https://notmy.example/1' }],
    [false, { sender: stranger, hasWritten: true }],
    [false, { url: ` ${theirs}` }], // browsers ignore the blank
    [false, { url: theirs.replace('https:', '') }],
    [true, { url: 'data:image/png;base64,AAAA' }],
  ];
  for (const [isFetched, changes] of files)
    expect(mayFetch({ ...file, ...changes }, ann.core), JSON.stringify(changes)).toBe(isFetched);

  // Whoever has a place with the same provider learns who reads there.
  const ownUrl = 'https://my.example/upload';
  const { fileServers } = ann.client.filesOf(ann.core);
  await fileServers.create(newFileServer({ type: FileServerType.minio, url: ownUrl }));
  await fileServers.choose(ownUrl);
  expect(mayFetch({ ...file, url: 'https://my.example/bobs/1' }, ann.core)).toBe(false);

  await noteOpened(file, ann.core);
  expect(mayFetch({ ...file, url: `${theirs}?2` }, ann.core)).toBe(true);
  expect(mayFetch({ ...file, url: 'https://other.eve.example/1' }, ann.core)).toBe(false);
  expect(mayFetch({ ...file, sender: stranger }, ann.core)).toBe(false);
});
