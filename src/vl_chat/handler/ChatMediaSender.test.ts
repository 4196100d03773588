import { expect, onTestFinished, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { add, join, startGroup } from '../../../tests/clients/groups.ts';
import { keepChats, noticesIn, openChat } from '../../../tests/clients/openChat.ts';
import type { Person } from '../../../tests/clients/Person.ts';
import type { GroupDBISAR } from '../../chatcore/chat/privateGroups/GroupDBISAR.ts';
import { DiskFullError } from '../../platform/SqlStore.ts';
import type { UIMessage } from '../../vl_chat_ui/models/UIMessage.ts';
import { KnAlertDialog } from '../../vl_common/component/overlay/KnAlertDialog.tsx';
import { FileServerType, newFileServer } from '../../vl_common/files/FileServerModel.ts';
import type { ChatGeneralHandler } from './ChatGeneralHandler.ts';
import { ChatMediaSender } from './ChatMediaSender.ts';

const PATIENCE = 20_000;
const photos = (...names: string[]) => names.map((name) => new Blob([`photo 40x30 ${name}`]));

/** They choose these photos. */
const choose = (chat: ChatGeneralHandler, ...names: string[]) =>
  new ChatMediaSender(chat).sendPhotos(photos(...names));

/** What somebody sees in the group, the oldest first. Each photo is opened the way its bubble does. */
async function seenBy({ client, core }: Person, { dataController }: ChatGeneralHandler) {
  const { pictures } = client.filesOf(core);
  const read = async (message: UIMessage) => {
    if (message.type === 'text') return message.text;
    const { url, fileId, encrypted, encryptedNonce } = Object(message.metadata.content);
    const source = { url, fileId, decryptKey: encrypted, decryptNonce: encryptedNonce };
    const text = await pictures.open(source, (file) => file.text());
    return text.replace('photo 40x30 ', '');
  };
  const messages = dataController.loaded.value.messages.filter(({ type }) => type !== 'system');
  return Promise.all(messages.toReversed().map(read));
}

const sees = (person: Person, chat: ChatGeneralHandler, ...expected: string[]) =>
  vi.waitFor(async () => expect(await seenBy(person, chat)).toEqual(expected), PATIENCE);

const statusesIn = ({ dataController }: ChatGeneralHandler) =>
  dataController.loaded.value.messages
    .filter(({ type }) => type !== 'system')
    .map(({ status }) => status);

/** The chats of everybody whose photos go by themselves. */
async function startChat(ann: Person, bob: Person) {
  for (const person of [ann, bob]) keepChats(person);
  const { relay } = ann.core.circle;
  for (const person of [ann, bob]) {
    await person.leaveCircle();
    await person.enterCircle(relay);
  }
  const group = await startGroup(ann, [bob]);
  return { group, anns: await openChat(ann, group), bobs: await openChat(bob, group) };
}

test('photos arrive in their order and before the text about them, and no server can open them', async ({
  ann,
  bob,
}) => {
  const { anns, bobs } = await startChat(ann, bob);
  const uploads = vi.spyOn(ann.client.host.connections, 'httpUpload');
  const choosing = choose(anns, 'lake', 'boat', 'cake');
  await vi.waitFor(async () => expect(await seenBy(ann, anns)).toContain('lake'));
  await anns.sendText('Our holidays');
  await choosing;
  await sees(bob, bobs, 'lake', 'boat', 'cake', 'Our holidays');
  await sees(ann, anns, 'lake', 'boat', 'cake', 'Our holidays');
  const [, upload] = uploads.mock.calls[0] ?? [];
  const sent = await new Response(upload?.body).text();
  expect(sent).not.toMatch(/photo|image/);
  expect(uploads).toHaveBeenCalledTimes(3);
});

test('what is no photo stays behind, and the chat says which it was', async ({ ann, bob }) => {
  const { anns, bobs } = await startChat(ann, bob);
  vi.spyOn(console, 'warn').mockReturnValue();
  onTestFinished(() => void vi.restoreAllMocks());
  const [first, second] = photos('lake', 'boat');
  const chosen = [first, new File(['Dear diary'], 'diary.txt'), second].filter(
    (one) => one !== undefined,
  );
  await new ChatMediaSender(anns).sendPhotos(chosen);
  await sees(bob, bobs, 'lake', 'boat');
  expect(noticesIn(anns)).toContainEqual({ kind: 'photosNotOpened', files: ['diary.txt'] });
  expect(noticesIn(bobs)).not.toContainEqual(expect.objectContaining({ kind: 'photosNotOpened' }));
});

test('without a network photos wait, and go once after the app has started again', async ({
  ann,
  bob,
  peers,
}) => {
  const { group, anns, bobs } = await startChat(ann, bob);
  ann.core.circle.connect.closeAllConnects();
  await choose(anns, 'lake', 'boat');
  await sees(ann, anns, 'lake', 'boat');
  expect(statusesIn(anns)).toEqual(['sending', 'sending']);
  await ann.restartApp();
  keepChats(ann);
  await ann.enterCircle(peers.relayUrl);
  await sees(bob, bobs, 'lake', 'boat');
  const again = await openChat(ann, group);
  await vi.waitFor(() => expect(statusesIn(again)).toEqual(['sent', 'sent']));
  await sees(ann, again, 'lake', 'boat');
});

test('photos that no file server takes are marked, and all go when one is sent again', async ({
  ann,
  bob,
}) => {
  const { anns, bobs } = await startChat(ann, bob);
  vi.spyOn(console, 'info').mockReturnValue();
  onTestFinished(() => void vi.restoreAllMocks());
  const { uploads } = ann.client.filesOf(ann.core);
  const upload = vi.spyOn(uploads, 'uploadFile').mockRejectedValue(new Error('No space left'));
  await choose(anns, 'lake', 'boat');
  await vi.waitFor(() => expect(statusesIn(anns)).toEqual(['error', 'error']));
  await anns.sendText('Wait a moment');
  upload.mockRestore();
  const failed = anns.dataController.loaded.value.messages.find(({ type }) => type === 'custom');
  if (!failed) throw new Error('There is no photo');
  await Promise.all([anns.sender.resendMessage(failed), anns.sender.resendMessage(failed)]);
  for (const [person, chat] of [
    [bob, bobs],
    [ann, anns],
  ] as const)
    await sees(person, chat, 'Wait a moment', 'lake', 'boat');
});

test('a photo goes by itself when only a connection was lost', async ({ ann, bob }) => {
  const { anns, bobs } = await startChat(ann, bob);
  vi.spyOn(console, 'info').mockReturnValue();
  onTestFinished(() => void vi.restoreAllMocks());
  const uploading = vi.spyOn(ann.client.host.connections, 'httpUpload');
  uploading.mockRejectedValueOnce(new TypeError('Failed to fetch'));
  await choose(anns, 'lake');
  await sees(bob, bobs, 'lake');
});

test('photos wait for a busy file server, but not for ever', async ({ ann, bob }) => {
  const { anns, bobs } = await startChat(ann, bob);
  vi.spyOn(console, 'info').mockReturnValue();
  const log = vi.spyOn(console, 'error').mockReturnValue();
  onTestFinished(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  });
  const uploading = vi.spyOn(ann.client.host.connections, 'httpUpload');
  const busy = async () => new Response('<html>', { status: 503 });
  uploading.mockImplementationOnce(busy);
  await choose(anns, 'lake', 'boat');
  await sees(bob, bobs, 'lake', 'boat');
  expect(uploading).toHaveBeenCalledTimes(3);

  uploading.mockImplementation(busy);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await choose(anns, 'cake');
  for (const count of [4, 5, 6]) {
    await vi.waitFor(() => expect(uploading).toHaveBeenCalledTimes(count));
    expect(statusesIn(anns)[0]).toBe('sending');
    await vi.advanceTimersByTimeAsync(60_000);
  }
  await vi.waitFor(() => expect(statusesIn(anns)[0]).toBe('error'));
  expect(uploading).toHaveBeenCalledTimes(7);
  expect(log).toHaveBeenCalledWith(expect.objectContaining({ name: 'BusyFileServerError' }));
});

test('whoever has chosen a file server themselves reads that it is the one that fails', async ({
  ann,
  bob,
}) => {
  const { anns } = await startChat(ann, bob);
  vi.spyOn(console, 'info').mockReturnValue();
  const telling = vi.spyOn(KnAlertDialog, 'show').mockResolvedValue(undefined);
  onTestFinished(() => void vi.restoreAllMocks());
  const url = 'http://127.0.0.1:1';
  const { fileServers } = ann.client.filesOf(ann.core);
  await fileServers.create(newFileServer({ type: FileServerType.blossom, url }));
  ann.core.circleConfig.saveConfig({ selectedFileServerUrl: url });
  await choose(anns, 'lake');
  await vi.waitFor(() => expect(statusesIn(anns)).toEqual(['error']), PATIENCE);
  const content = expect.stringContaining('server_is_unreachable');
  const question = { title: '127.0.0.1:1', content };
  await vi.waitFor(() => expect(telling).toHaveBeenCalled());
  expect(telling.mock.calls.map(([, , options]) => options)).toEqual([question]);
});

test('a photo that the relay has refused keeps its key when it is sent again', async ({
  ann,
  bob,
}) => {
  const { anns, bobs } = await startChat(ann, bob);
  const publishing = vi.spyOn(ann.core.circle.connect, 'sendEvent');
  publishing.mockResolvedValueOnce({ eventId: '', status: false, message: 'blocked: too loud' });
  await choose(anns, 'lake');
  await vi.waitFor(() => expect(statusesIn(anns)).toEqual(['error']), PATIENCE);
  const [failed] = anns.dataController.loaded.value.messages;
  if (failed) await anns.sender.resendMessage(failed);
  await sees(bob, bobs, 'lake');
});

test('a photo that is deleted during its upload goes nowhere', async ({ ann, bob }) => {
  const { anns, bobs } = await startChat(ann, bob);
  const { uploads } = ann.client.filesOf(ann.core);
  let finish = (_link: string) => {};
  vi.spyOn(uploads, 'uploadFile').mockImplementationOnce(
    () => new Promise((resolve) => (finish = resolve)),
  );
  const signing = vi.spyOn(ann.core.groups.chat, 'getSendPrivateGroupMessageEvent');
  await choose(anns, 'lake', 'boat');
  await vi.waitFor(() => expect(uploads.uploadFile).toHaveBeenCalled());
  await sees(ann, anns, 'lake', 'boat');
  const photo = anns.dataController.loaded.value.messages.at(1);
  if (photo) await anns.menu.performDeleteAction(photo, 'remote');
  finish('https://files.example/1');
  await sees(bob, bobs, 'boat');
  await sees(ann, anns, 'boat');
  expect(signing).toHaveBeenCalledTimes(1);
});

test('whoever joins while a photo waits does not get it', async ({ ann, bob, cid }) => {
  const { group, anns } = await startChat(ann, bob);
  const { uploads } = ann.client.filesOf(ann.core);
  let finish = (_link: string) => {};
  vi.spyOn(uploads, 'uploadFile').mockImplementationOnce(
    () => new Promise((resolve) => (finish = resolve)),
  );
  await choose(anns, 'lake');
  await addAndJoin(ann, group, cid);
  finish('https://files.example/1');
  await vi.waitFor(() => expect(statusesIn(anns)).toContain('error'), PATIENCE);
});

test('a photo in a note to oneself stays on the device', async ({ ann }) => {
  keepChats(ann);
  const chat = await openChat(ann, await startGroup(ann, []));
  const { circle } = ann.core;
  const leaving = [
    vi.spyOn(ann.client.host.connections, 'httpUpload'),
    vi.spyOn(circle.connect, 'sendEvent'),
  ];
  await choose(chat, 'lake');
  await sees(ann, chat, 'lake');
  expect(statusesIn(chat)).toEqual(['sent']);
  for (const way of leaving) expect(way).not.toHaveBeenCalled();
});

test('with a full disk there is no photo, but a reason', async ({ ann, bob }) => {
  const { anns } = await startChat(ann, bob);
  vi.spyOn(ann.client.host.files, 'write').mockRejectedValue(new DiskFullError());
  await expect(choose(anns, 'lake')).rejects.toThrow('no space left');
  expect(statusesIn(anns)).toEqual([]);
});

test('photos need no more space than without the copies that outlive the app', async ({ ann }) => {
  const chat = await openChat(ann, await startGroup(ann, []));
  const { files } = ann.client.host;
  const { write } = files;
  const kept = new Set<string>();
  vi.spyOn(files, 'write').mockImplementation(async (path, content) => {
    if (kept.size === 3) throw new DiskFullError();
    kept.add(path);
    await write(path, content);
  });
  const { remove } = files;
  vi.spyOn(files, 'remove').mockImplementation(async (path) => {
    kept.delete(path);
    await remove(path);
  });
  vi.spyOn(console, 'warn').mockReturnValue();
  onTestFinished(() => void vi.restoreAllMocks());
  await choose(chat, 'lake', 'boat', 'cake');
  await sees(ann, chat, 'lake', 'boat', 'cake');
});

test('with a full disk people still see the photos of others', async ({ ann, bob }) => {
  const { anns, bobs } = await startChat(ann, bob);
  vi.spyOn(bob.client.host.files, 'write').mockRejectedValue(new DiskFullError());
  await choose(anns, 'lake');
  await sees(bob, bobs, 'lake');
});

async function addAndJoin(ann: Person, group: GroupDBISAR, cid: Person): Promise<void> {
  const { encodedKeyPackage, pubkey } =
    await cid.core.groups.keyPackages.createPermanentKeyPackage();
  await ann.core.groups.inviteLinks.handleOneTimeInviteLink(encodedKeyPackage, [], pubkey);
  await add(ann, group, cid);
  await join(cid, group);
}
