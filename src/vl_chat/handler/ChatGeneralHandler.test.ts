import { expect, onTestFinished, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { add, meet, say, sees, startGroup } from '../../../tests/clients/groups.ts';
import { keepChats, openChat, textsIn } from '../../../tests/clients/openChat.ts';
import type { Person } from '../../../tests/clients/Person.ts';
import { getDatabaseName } from '../../chatcore/common/database/getDatabaseName.ts';
import { RelayKind } from '../../chatcore/common/network/RelayKind.ts';
import { withResolvers } from '../../platform/threads/withResolvers.ts';
import { DBKeyManager } from '../../vl_common/login/account/DBKeyManager.ts';
import { ChatDraftISAR } from '../drafts/ChatDraftISAR.ts';
import type { ChatGeneralHandler } from './ChatGeneralHandler.ts';

const statusesIn = ({ dataController }: ChatGeneralHandler) =>
  dataController.loaded.value.messages
    .filter(({ type }) => type === 'text')
    .map(({ status }) => status);

test('what is written quickly is there at once, and arrives in its order', async ({ ann, bob }) => {
  const group = await startGroup(ann, [bob]);
  const [anns, bobs] = [await openChat(ann, group), await openChat(bob, group)];
  const texts = ['One', '  {"content": "Two"}\n', '"Three"', '4', 'Five'];
  const shown = ['Five', '4', '"Three"', 'Two', 'One'];

  const sending = texts.map((text) => anns.sendText(text));
  expect(textsIn(anns)).toEqual(shown);
  anns.dataController.loaded.subscribe(() => expect.soft(textsIn(anns)).toEqual(shown));
  expect(await Promise.all(sending)).toEqual(texts.map(() => true));
  await vi.waitFor(() => expect(new Set(statusesIn(anns))).toEqual(new Set(['sent'])));

  await vi.waitFor(() => expect(textsIn(bobs)).toEqual(shown));
  expect(textsIn(await openChat(ann, group))).toEqual(shown);
  const [, , , two] = await bob.core.messages.loadMessagesFromDB({ groupId: group.privateGroupId });
  expect(two?.content).toBe(texts[1]);
});

test('whoever has a chat of two open does not go on with one person once a third has joined', async ({
  ann,
  bob,
  cid,
}) => {
  const group = await startGroup(bob, [ann]);
  const chat = await openChat(ann, group);
  expect(chat.otherUser).toBe(bob.signer.publicKey);
  await meet(bob, cid);
  await add(bob, group, cid);
  await sees(ann, group, [ann, bob, cid]);
  expect(chat.otherUser).toBeUndefined();
});

test('a text that could not be signed stays with its writer, and with what it answers', async ({
  ann,
  bob,
}) => {
  const chat = await openChat(ann, await startGroup(ann, [bob]));
  await chat.sendText('A question');
  const question = chat.dataController.getMessage(textMessageIn(chat).id);
  chat.replyHandler.updateReplyMessage(question);
  const building = vi.spyOn(ann.core.groups.chat, 'getSendPrivateGroupMessageEvent');
  building.mockRejectedValueOnce(new Error('The signer is away'));

  const sending = chat.sendText('An answer');
  expect(textsIn(chat)).toEqual(['An answer', 'A question']);
  expect(await sending).toBe(false);
  expect(textsIn(chat)).toEqual(['A question']);
  expect(chat.replyHandler.repliedMessage.value).toBe(question);
  expect(chat.app.overlays.headsUp.value?.kind).toBe('toast');

  expect(await chat.sendText('An answer')).toBe(true);
  expect(textMessageIn(chat)).toMatchObject({ text: 'An answer', repliedMessage: question });
  expect(await chat.sendText('x'.repeat(30_001))).toBe(false);
  expect(await chat.sendText('x'.repeat(30_000))).toBe(true);
});

test('a shared text that cannot be sent stands in the field, after what was there', async ({
  ann,
  bob,
}) => {
  const chat = await openChat(ann, await startGroup(ann, [bob]));
  chat.inputController.value = 'A draft';
  const share = (text: string) =>
    chat.initializeMessage({ shared: { text, photos: [], films: [] } });
  await share('Short enough');
  await vi.waitFor(() => expect(textsIn(chat)).toEqual(['Short enough']));
  const tooLong = 'x'.repeat(30_001);
  await share(tooLong);
  await vi.waitFor(() => expect(chat.inputController.value).toBe(`A draft\n${tooLong}`));
  expect(textsIn(chat)).toEqual(['Short enough']);
});

test('whoever comes back before a text is signed finds it on its way, and what is typed stays', async ({
  ann,
  bob,
}) => {
  const group = await startGroup(ann, [bob]);
  const chat = await openChat(ann, group);
  const { chat: service } = ann.core.groups;
  const { getSendPrivateGroupMessageEvent: build } = service;
  const { promise: signature, resolve: sign } = withResolvers();
  vi.spyOn(service, 'getSendPrivateGroupMessageEvent').mockImplementationOnce(async (message) => {
    await signature;
    return build.call(service, message);
  });
  const sending = chat.sendText('Hello');
  chat.dispose();
  const again = await openChat(ann, group);
  expect(textsIn(again)).toEqual(['Hello']);
  expect(again.inputController.value).toBe('');
  again.inputController.value = 'And then';
  sign();
  expect(await sending).toBe(true);
  expect(await ann.core.circle.database.find(ChatDraftISAR)).toMatchObject([{ text: 'And then' }]);
  await vi.waitFor(() => expect(statusesIn(again)).toEqual(['sent']));
  again.dispose();
  expect(await openChat(ann, group)).not.toBe(again);
});

test('what comes while nobody sees the app is unread until they are back in the chat', async ({
  ann,
  bob,
}) => {
  keepChats(bob);
  const group = await startGroup(ann, [bob]);
  const chat = await openChat(bob, group);
  const { hub } = bob.client;
  const unread = async () =>
    (await hub.sessions?.getSessionModel(group.privateGroupId))?.unreadCount;
  await say(ann, group, 'Seen');
  await vi.waitFor(() => expect(textsIn(chat)).toEqual(['Seen']));
  await vi.waitFor(async () => expect(await unread()).toBe(0)); // it may still belong to what was missed

  vi.stubGlobal('document', { visibilityState: 'hidden' });
  onTestFinished(() => void vi.unstubAllGlobals());
  await say(ann, group, 'Are you there?');
  await vi.waitFor(async () => expect(await unread()).toBe(1));
  vi.unstubAllGlobals();
  hub.lookAgain();
  await vi.waitFor(async () => expect(await unread()).toBe(0));
});

test('what was missed leads to where people had stopped, also when it comes to an open chat', async ({
  ann,
  bob,
  relay,
}) => {
  keepChats(bob);
  await bob.enterCircle(relay.url);
  const group = await startGroup(ann, [bob]);
  const chat = await openChat(bob, group);
  const { highlights, sees } = chat.highlightMessageHandler;
  const row = () => bob.client.hub.sessions?.getSessionModel(group.privateGroupId);
  const { connect } = bob.core.circle;

  relay.goAway();
  await vi.waitUntil(() => !connect.relays([RelayKind.circleRelay]).length);
  for (const text of ['One', 'Two', 'Three']) await say(ann, group, text);
  relay.comeBack();
  connect.resetConnection();
  await vi.waitFor(() => expect(highlights.value.unreadMessageCount).toBe(3), 10_000);
  const first = chat.dataController.getMessage(highlights.value.firstUnreadMessage ?? '');
  expect(first).toMatchObject({ text: 'One' });
  await vi.waitFor(async () => expect(await row()).toMatchObject({ unreadCount: 0 }));

  sees(new Set([first?.id ?? '']));
  await say(ann, group, 'Four');
  await vi.waitFor(() => expect(textsIn(chat)).toEqual(['Four', 'Three', 'Two', 'One']));
  expect(await row()).toMatchObject({ content: 'Four', unreadCount: 0 });
});

test('a note to oneself has nowhere to go', async ({ ann }) => {
  const chat = await openChat(ann, await startGroup(ann, []));
  const publishing = vi.spyOn(ann.core.circle.connect, 'sendEvent');
  await chat.sendText('Milk');
  await vi.waitFor(() => expect(statusesIn(chat)).toEqual(['sent']));
  expect(publishing).not.toHaveBeenCalled();
});

test('a refused text that is sent again moves to the end, and nobody gets it twice', async ({
  ann,
  bob,
}) => {
  const group = await startGroup(ann, [bob]);
  const [anns, bobs] = [await openChat(ann, group), await openChat(bob, group)];
  const publishing = vi.spyOn(ann.core.circle.connect, 'sendEvent');
  publishing.mockResolvedValueOnce({ eventId: '', status: false, message: 'blocked: too loud' });
  expect(await anns.sendText('Hello')).toBe(true);
  await vi.waitFor(() => expect(statusesIn(anns)).toEqual(['error']));
  const failed = textMessageIn(anns);
  await anns.sendText('Are you there?');

  await Promise.all([anns.sender.resendMessage(failed), anns.sender.resendMessage(failed)]);
  await vi.waitFor(() => expect(statusesIn(anns)).toEqual(['sent', 'sent']));
  const texts = ['Hello', 'Are you there?'];
  for (const chat of [anns, bobs, await openChat(ann, group)])
    await vi.waitFor(() => expect(textsIn(chat)).toEqual(texts));
});

test('a failed text stays where it is when it cannot be signed again', async ({ ann, bob }) => {
  const chat = await openChat(ann, await startGroup(ann, [bob]));
  const publishing = vi.spyOn(ann.core.circle.connect, 'sendEvent');
  publishing.mockResolvedValueOnce({ eventId: '', status: false, message: 'blocked: too loud' });
  await chat.sendText('Hello');
  await vi.waitFor(() => expect(statusesIn(chat)).toEqual(['error']));
  const building = vi.spyOn(ann.core.groups.chat, 'getSendPrivateGroupMessageEvent');
  building.mockRejectedValueOnce(new Error('The signer is away'));
  await chat.sender.resendMessage(textMessageIn(chat));
  expect(textsIn(chat)).toEqual(['Hello']);
  expect(statusesIn(chat)).toEqual(['error']);
});

test('a text that could not be encrypted is kept, and shown as not sent', async ({ ann, bob }) => {
  const chat = await openChat(ann, await startGroup(ann, [bob]));
  const { circle } = ann.core;
  const fail = () => Promise.reject(new Error('There is no key'));
  const engine = new Proxy(circle.engine, {
    get: (real, name) => (name === 'createMessageForGroup' ? fail : Reflect.get(real, name)),
  });
  Object.assign(circle, { engine });
  expect(await chat.sendText('Hello')).toBe(true);
  await vi.waitFor(() => expect(statusesIn(chat)).toEqual(['error']));
});

test('a message that others could not be told to delete stays', async ({ ann, bob }) => {
  const group = await startGroup(ann, [bob]);
  const [anns, bobs] = [await openChat(ann, group), await openChat(bob, group)];
  await anns.sendText('Never said');
  await vi.waitFor(() => expect(textsIn(bobs)).toEqual(['Never said']));
  const publishing = vi.spyOn(ann.core.circle.connect, 'sendEvent');
  publishing.mockResolvedValueOnce({ eventId: '', status: false, message: 'blocked' });
  await anns.menu.performDeleteAction(textMessageIn(anns), 'remote');
  expect(textsIn(anns)).toEqual(['Never said']);
  expect(anns.app.overlays.headsUp.value?.kind).toBe('toast');

  await anns.menu.performDeleteAction(textMessageIn(anns), 'remote');
  for (const chat of [anns, bobs]) await vi.waitFor(() => expect(textsIn(chat)).toEqual([]));
});

test('a draft comes back after the app has ended', async ({ ann, bob, peers }) => {
  keepChats(ann);
  const group = await startGroup(ann, [bob]);
  const chat = await openChat(ann, group);
  chat.inputController.value = 'Not yet sent';
  await ann.restartApp();
  keepChats(ann);
  await ann.leaveCircle();
  await ann.enterCircle(peers.relayUrl);
  const { database } = ann.core.circle;
  await vi.waitFor(async () => expect(await database.find(ChatDraftISAR)).toEqual([]));
  expect(await draftOf(ann, group)).toBe('Not yet sent');

  const { sessions } = ann.client.hub;
  const row = await sessions?.getSessionModel(group.privateGroupId);
  if (!sessions || !row) throw new Error('The chat has no row');
  // Whoever taps it at once gets the row as it was before.
  vi.spyOn(sessions, 'getSessionModel').mockResolvedValueOnce({ ...row, draft: '' });
  const again = await openChat(ann, group);
  expect(again.inputController.value).toBe('Not yet sent');
  again.inputController.value = '';
  again.dispose();
  await vi.waitFor(async () => expect(await draftOf(ann, group)).toBe(''));
});

test('a text is a draft until it is in the conversation, and not a moment longer', async ({
  ann,
  bob,
}) => {
  vi.spyOn(console, 'error').mockImplementation(() => {}); // whoever still works for the closed database complains
  onTestFinished(() => void vi.restoreAllMocks());
  const chat = await openChat(ann, await startGroup(ann, [bob]));
  const { circle } = ann.core;
  chat.inputController.value = 'Hello';
  expect(await circle.database.find(ChatDraftISAR)).toMatchObject([{ text: 'Hello' }]);
  chat.inputController.value = '';
  const { database } = circle;
  const alongside = database.alongside.bind(database);
  vi.spyOn(database, 'alongside').mockImplementationOnce(async (...writes) => {
    const ready = await alongside(...writes);
    chat.inputController.value = 'The next one'; // typed while this one is being written
    return ready;
  });
  const onDisk = new Promise<unknown>((resolve) => {
    const look = () => resolve(database.flush().then(() => draftsOnDisk(ann)));
    ann.client.hub.addObserver({ didReceiveMessageCallback: look });
  });
  await chat.sendText('Hello');
  // Reading it takes a while, in which the next text may have got there.
  expect([[{ text: '' }], [{ text: 'The next one' }]]).toContainEqual(await onDisk);
});

/** What the next start would find if the app ended now. */
async function draftsOnDisk({ client: { host }, core: { circle } }: Person): Promise<unknown> {
  const name = getDatabaseName(circle.signer.publicKey, circle.id);
  const key = await new DBKeyManager(host.secureStore, host.storage).getKey();
  const file = await host.storage.open(name, key, []);
  return file.read('SELECT text FROM ChatDraftISAR');
}

async function draftOf({ client }: Person, { privateGroupId }: { privateGroupId: string }) {
  return (await client.hub.sessions?.getSessionModel(privateGroupId))?.draft;
}

/** The newest one. */
function textMessageIn({ dataController }: ChatGeneralHandler) {
  const message = dataController.loaded.value.messages.find(({ type }) => type === 'text');
  if (!message) throw new Error('There is no text');
  return message;
}
