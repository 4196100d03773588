import { expect, onTestFinished, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { startGroup } from '../../../tests/clients/groups.ts';
import { keepChats, noticesIn, openChat, textsIn } from '../../../tests/clients/openChat.ts';
import type { Person } from '../../../tests/clients/Person.ts';
import { put } from '../../chatcore/common/database/recordType.ts';
import type { UIMessage } from '../../vl_chat_ui/models/UIMessage.ts';
import { keepLocked, newLock } from '../../vl_common/files/lockedFiles.ts';
import { ChosenFileISAR } from '../drafts/ChosenFileISAR.ts';
import { ChatFilmSender } from './ChatFilmSender.ts';
import type { ChatGeneralHandler } from './ChatGeneralHandler.ts';
import { ChatMediaSender } from './ChatMediaSender.ts';

const PATIENCE = 20_000;
const named = (name: string) => new File([`photo 40x30 ${name}`], `${name}.jpg`);

/** The phone makes so many photos smaller, and is busy with the next one when the app ends. */
function tireAfter(count: number, { client }: Person): () => void {
  const { threads } = client.host;
  const { runAlgorithmTask: tasks } = threads;
  let rest = count;
  const reducePhoto = (photo: Blob) =>
    rest-- > 0 ? tasks.reducePhoto(photo) : new Promise(() => {});
  const tired = new Proxy(tasks, {
    get: (all, name) => (name === 'reducePhoto' ? reducePhoto : Reflect.get(all, name)),
  });
  const take = (runAlgorithmTask: typeof tasks) => Object.assign(threads, { runAlgorithmTask });
  take(tired);
  return () => void take(tasks);
}

/** What somebody sees, the oldest first. */
async function seenBy({ client, core }: Person, { dataController }: ChatGeneralHandler) {
  const { pictures } = client.filesOf(core);
  const read = async (message: UIMessage) => {
    if (message.type !== 'custom') return 'text' in message ? message.text : '';
    const { url, fileId, encrypted, encryptedNonce } = Object(message.metadata.content);
    const source = { url, fileId, decryptKey: encrypted, decryptNonce: encryptedNonce };
    return pictures.open(source, async (file) => (await file.text()).replace('photo 40x30 ', ''));
  };
  const messages = dataController.loaded.value.messages.filter(({ type }) => type !== 'system');
  return Promise.all(messages.toReversed().map(read));
}

const chosenBy = ({ core }: Person) => core.circle.database.find(ChosenFileISAR);

test.for([0, 1, 2])(
  'photos go once and in their order when the app has ended after %i of them',
  async (count, { ann, bob, peers }) => {
    for (const person of [ann, bob]) keepChats(person);
    for (const person of [ann, bob]) {
      await person.leaveCircle();
      await person.enterCircle(peers.relayUrl);
    }
    const group = await startGroup(ann, [bob]);
    const [anns, bobs] = [await openChat(ann, group), await openChat(bob, group)];
    const rest = tireAfter(count, ann);
    void new ChatMediaSender(anns).sendPhotos([named('lake'), named('boat'), named('cake')]);
    await vi.waitFor(async () => expect(await chosenBy(ann)).toHaveLength(3 - count));
    await anns.sendText('Our holidays');
    await vi.waitFor(() => expect(textsIn(bobs)).toEqual(['Our holidays']), PATIENCE);
    for (let start = 0; start < 2; start++) {
      await ann.restartApp();
      rest();
      keepChats(ann);
      await ann.enterCircle(peers.relayUrl);
      await vi.waitFor(async () => expect(await chosenBy(ann)).toEqual([]), PATIENCE);
    }
    const expected = ['lake', 'boat', 'cake', 'Our holidays'];
    await vi.waitFor(async () => expect(await seenBy(bob, bobs)).toEqual(expected), PATIENCE);
    expect(await seenBy(ann, await openChat(ann, group))).toEqual(expected);
  },
);

test('people read what was lost when the app ended: films, and photos without a whole copy', async ({
  ann,
  peers,
}) => {
  keepChats(ann);
  const group = await startGroup(ann, []);
  const chat = await openChat(ann, group);
  vi.spyOn(console, 'warn').mockReturnValue();
  onTestFinished(() => void vi.restoreAllMocks());
  const rest = tireAfter(0, ann);
  const writing = vi.spyOn(ann.client.host.files, 'write').mockReturnValue(new Promise(() => {}));
  void new ChatMediaSender(chat).sendPhotos([named('lake')]);
  const film = new File(['film 3'], 'boat.mp4');
  void new ChatFilmSender(chat).sendFilms([film]);
  await vi.waitFor(async () => expect(await chosenBy(ann)).toHaveLength(2));
  await ann.restartApp();
  rest();
  writing.mockRestore();
  keepChats(ann);
  await ann.enterCircle(peers.relayUrl);
  await vi.waitFor(async () => expect(await chosenBy(ann)).toEqual([]), PATIENCE);
  const notices = noticesIn(await openChat(ann, group));
  expect(notices).toContainEqual({ kind: 'photosNotSent', files: ['lake.jpg'] });
  expect(notices).toContainEqual({ kind: 'filmsNotSent', files: ['boat.mp4'] });
});

test.for([
  ['a photo with which the app has ended again and again', { attempts: 2 }, 1],
  ['a photo whose message is stored', { isSettled: true }, 0],
  ['a photo of a deleted chat', { chatId: 'deleted' }, 0],
] as const)('%s is not sent, and its copy goes', async ([, state, notices], { ann, peers }) => {
  keepChats(ann);
  const group = await startGroup(ann, []);
  await openChat(ann, group);
  const { client, core } = ann;
  const lock = newLock();
  await keepLocked(named('lake'), client.filesOf(core), client.host.threads, lock);
  const place = { chatId: group.privateGroupId, createdAt: group.updateTime, name: 'lake.jpg' };
  const record = { ...lock, ...place, isFilm: false, attempts: 0, isSettled: false, ...state };
  await core.circle.database.write(put(ChosenFileISAR, record));
  await ann.restartApp();
  keepChats(ann);
  await ann.enterCircle(peers.relayUrl);
  await vi.waitFor(async () => expect(await chosenBy(ann)).toEqual([]), PATIENCE);
  expect(await ann.client.filesOf(ann.core).imageCache.getCacheFile(lock.fileId)).toBeUndefined();
  const chat = await openChat(ann, group);
  expect(noticesIn(chat).filter((notice) => notice?.kind === 'photosNotSent')).toHaveLength(
    notices,
  );
  expect(await seenBy(ann, chat)).toEqual([]);
});
