import { expect, vi } from 'vitest';
import { test } from '../../tests/clients/clients.ts';
import {
  add,
  leave,
  meet,
  remove,
  say,
  startChat,
  startGroup,
} from '../../tests/clients/groups.ts';
import { appOf } from '../../tests/clients/openChat.ts';
import type { Person } from '../../tests/clients/Person.ts';
import { ChatType, MessageStatus, newMessage } from '../chatcore/chat/messages/MessageDBISAR.ts';
import type { GroupDBISAR } from '../chatcore/chat/privateGroups/GroupDBISAR.ts';
import { keepSessions } from './keepSessions.ts';

function keepList(person: Person): void {
  person.client.hub.sessionMessageTextBuilder = ({ decryptContent: content }) => ({
    content,
    isWritten: true,
  });
  keepSessions(appOf(person));
}

function listOf({ client }: Person) {
  const { sessions } = client.hub;
  if (!sessions) throw new Error('There is no list');
  return sessions;
}

/** What stands in the list: the text of each chat, and how many messages are unread. */
const shown = (person: Person) =>
  listOf(person).sessions.value?.map(({ content, unreadCount }) => [content, unreadCount]);

const keyOf = (name: string) => Buffer.from(name).toString('hex').padEnd(64, '0');

const messageFrom = ({ signer }: Person, name: string, text: string, createTime: number) =>
  newMessage({
    messageId: `${name} ${text}`,
    sender: keyOf(name),
    receiver: signer.publicKey,
    decryptContent: text,
    createTime,
    chatType: ChatType.private,
  });

/** Has a message from `name` arrive. */
function receive(person: Person, name: string, text: string, createTime: number): void {
  const message = messageFrom(person, name, text, createTime);
  person.client.hub.tell('didReceiveMessageCallback', message);
}

test('a chat comes with its invitation, and goes when the user leaves', async ({ ann, bob }) => {
  keepList(bob);
  const chat = await startGroup(ann, [bob]);
  await vi.waitFor(() => expect(shown(bob)).toEqual([[expect.stringContaining('invite'), 1]]));
  await listOf(bob).clearUnreadCount(chat.privateGroupId);
  await say(ann, chat, 'hello');
  await say(ann, chat, 'are you there?');
  await vi.waitFor(() => expect(shown(bob)).toEqual([['are you there?', 2]]), 10_000);
  await leave(bob, chat);
  await vi.waitFor(() => expect(shown(bob)).toEqual([]));
});

test('two who have begun a chat at once see one chat as soon as they write', async ({
  ann,
  bob,
}) => {
  for (const person of [ann, bob]) keepList(person);
  await meet(ann, bob);
  const [one, two] = await Promise.all([startChat(ann, bob), startChat(bob, ann)]);
  const isJoined = ({ core }: Person, { privateGroupId }: GroupDBISAR) =>
    core.groups.groups.get(privateGroupId)?.value.isUnanswered === false;
  await vi.waitUntil(() => isJoined(ann, one) && isJoined(bob, two), 20_000);
  for (const person of [ann, bob]) expect(shown(person)).toHaveLength(2);

  const newer = ann.core.groups.chatsOfTwo.findNewer(one) ? two : one;
  await say(ann, newer, 'hello');
  for (const person of [ann, bob])
    await vi.waitFor(() => expect(shown(person)).toEqual([['hello', expect.any(Number)]]), 10_000);
  const older = newer === one ? two : one;
  await say(bob, older, 'here, too');
  await vi.waitFor(() => expect(shown(ann)).toHaveLength(2), 10_000);
});

test('when somebody writes, only those of their other chats go in which nobody has written', async ({
  ann,
  bob,
}) => {
  keepList(ann);
  const empty = await startGroup(ann, [bob]);
  const written = await startGroup(bob, [ann]);
  const begun = await startGroup(ann, [bob]);
  await listOf(ann).updateDraft(begun.privateGroupId, 'How are');
  const unanswered = await startChat(ann, bob);
  const ids = () => new Set(listOf(ann).sessions.value?.map(({ chatId }) => chatId));
  const all = [empty, written, begun, unanswered].map(({ privateGroupId }) => privateGroupId);
  await vi.waitFor(() => expect(ids()).toEqual(new Set(all)));
  await say(bob, written, 'hello');
  await vi.waitFor(() => expect(ids()).toEqual(new Set(all.slice(1))), 10_000);
});

test('somebody who is put back into a group finds it unread', async ({ ann, bob, cid }) => {
  keepList(bob);
  const group = await startGroup(ann, [bob, cid]);
  await listOf(bob).clearUnreadCount(group.privateGroupId);
  await remove(ann, group, bob);
  await vi.waitFor(() => expect(shown(bob)).toEqual([[expect.stringContaining('removed'), 0]]));
  await add(ann, group, bob);
  await vi.waitFor(() => expect(shown(bob)).toEqual([[expect.any(String), 1]]), 10_000);
});

test('the first messages of a chat find the same row, in whatever order they come', async ({
  ann,
}) => {
  keepList(ann);
  receive(ann, 'bob', 'second', 20);
  receive(ann, 'bob', 'first', 10);
  receive(ann, 'cid', 'hi', 15);
  await vi.waitFor(() =>
    expect(shown(ann)).toEqual([
      ['second', 2],
      ['hi', 1],
    ]),
  );
});

test('thousands of strangers bury nobody: the oldest are in the archive', async ({ ann }) => {
  keepList(ann);
  receive(ann, 'bob', 'hi', 1);
  const names = Array.from({ length: 1500 }, (_, i) => `stranger ${i}`);
  await ann.core.account.syncMe({ strangers: names.map(keyOf) });
  for (const [i, name] of names.entries()) receive(ann, name, 'Buy this', 2 + i);
  await vi.waitFor(() => expect(shown(ann)).toHaveLength(101), 10_000);
  expect(shown(ann)?.at(-1)).toEqual(['hi', 1]);
  expect(listOf(ann).archivedSessions.value).toHaveLength(1400);
});

test('a chat shows its newest message also when an older one of the same second changes', async ({
  ann,
}) => {
  keepList(ann);
  const [one, two] = [messageFrom(ann, 'bob', 'one', 1), messageFrom(ann, 'bob', 'two', 1)];
  for (const message of [one, two]) {
    await ann.core.messages.addMessage(message);
    ann.client.hub.tell('didReceiveMessageCallback', message);
  }
  ann.client.hub.tell('didChatMessageUpdateCallBack', one, one.messageId);
  receive(ann, 'cid', 'later', 2);
  await vi.waitFor(() =>
    expect(shown(ann)).toEqual([
      ['later', 1],
      ['two', 2],
    ]),
  );
});

test('of two messages of one second a chat shows the one that stands last in it', async ({
  ann,
}) => {
  const messageBy = (name: string) => ({
    ...messageFrom(ann, name, name, 1),
    receiver: '',
    groupId: 'trip',
    chatType: ChatType.privateGroup,
  });
  keepList(ann);
  for (const name of ['cid', 'bob', 'dan', 'cid'])
    ann.client.hub.tell('didReceiveMessageCallback', messageBy(name));
  await vi.waitFor(() => expect(shown(ann)).toEqual([['dan', 4]]));
});

test('chats in which somebody has written in the same second do not change places', async ({
  ann,
}) => {
  keepList(ann);
  for (const name of ['dan', 'bob', 'cid']) receive(ann, name, name, 1);
  const order = () => listOf(ann).sessions.value?.map(({ content }) => content);
  await vi.waitFor(() => expect(order()).toEqual(['bob', 'cid', 'dan']));
  await listOf(ann).clearUnreadCount(keyOf('bob'));
  await vi.waitFor(() => expect(shown(ann)).toContainEqual(['bob', 0]));
  expect(order()).toEqual(['bob', 'cid', 'dan']);
  await ann.restartApp();
  keepList(ann);
  await vi.waitFor(() => expect(order()).toEqual(['bob', 'cid', 'dan']));
});

test('the list is the same after the app has ended', async ({ ann }) => {
  keepList(ann);
  for (const [i, name] of ['bob', 'cid', 'dan', 'eve'].entries()) receive(ann, name, name, i);
  const list = listOf(ann);
  await list.updatePinStatus(keyOf('bob'), true);
  await list.updateArchiveStatus(keyOf('eve'), true);
  await list.updateDraft(keyOf('cid'), 'not sent yet');
  receive(ann, 'eve', 'still here', 9);
  const before = [
    ['bob', 1],
    ['dan', 1],
    ['cid', 1],
  ];
  await vi.waitFor(() => expect(shown(ann)).toEqual(before));

  await ann.restartApp();
  keepList(ann);
  await vi.waitFor(() => expect(shown(ann)).toEqual(before));
  expect((await listOf(ann).getSessionModel(keyOf('cid')))?.draft).toBe('not sent yet');
  const archived = listOf(ann).archivedSessions.value;
  expect(archived?.map(({ content }) => content)).toEqual(['still here']);
});

test('messages that were stored just before the app was killed are in the list, and count once', async ({
  ann,
}) => {
  keepList(ann);
  receive(ann, 'bob', 'one', 1);
  receive(ann, 'eve', 'late', 9);
  const last = messageFrom(ann, 'bob', 'three', 3);
  const stored = [messageFrom(ann, 'bob', 'two', 2), last, messageFrom(ann, 'cid', 'new', 5)];
  for (const message of stored) await ann.core.messages.addMessage(message);

  await ann.restartApp();
  keepList(ann);
  ann.client.hub.tell('didReceiveMessageCallback', last); // which was on its way here
  const after = [
    ['late', 1],
    ['new', 1],
    ['three', 3],
  ];
  await vi.waitFor(() => expect(shown(ann)).toEqual(after));
  await listOf(ann).clearUnreadCount(keyOf('bob'));
  await ann.restartApp();
  keepList(ann);
  after[2] = ['three', 0];
  await vi.waitFor(() => expect(shown(ann)).toEqual(after));
});

test('a message that comes late counts also when the app is killed soon: the next start would not find it', async ({
  ann,
}) => {
  keepList(ann);
  const noting = vi.spyOn(ann.core.circle.database, 'noteInDB');
  receive(ann, 'bob', 'new', 9);
  await vi.waitFor(() => expect(shown(ann)).toEqual([['new', 1]]));
  expect(noting).toHaveBeenCalledTimes(1);
  receive(ann, 'bob', 'late', 8);
  await vi.waitFor(() => expect(shown(ann)).toEqual([['new', 2]]));
  expect(noting).toHaveBeenCalledTimes(1);
});

test('a chat shows whether its message has been sent, also when the app was killed in between', async ({
  ann,
}) => {
  keepList(ann);
  const { sending, sent } = MessageStatus;
  const own = { sender: ann.signer.publicKey, receiver: keyOf('bob'), status: sending };
  const message = { ...messageFrom(ann, 'bob', 'hello', 1), ...own };
  await ann.core.messages.addMessage(message);
  ann.client.hub.tell('didReceiveMessageCallback', message);
  const status = async () => (await listOf(ann).getSessionModel(keyOf('bob')))?.contentStatus;
  await vi.waitFor(async () => expect(await status()).toBe(sending));

  await ann.core.messages.updateMessage(message.messageId, { status: sent });
  await ann.restartApp();
  keepList(ann);
  await vi.waitFor(async () => expect(await status()).toBe(sent));
  expect(shown(ann)).toEqual([['hello', 0]]);
});

test('the list of a circle that was left changes nothing', async ({ ann }) => {
  keepList(ann);
  receive(ann, 'bob', 'hi', 1);
  const list = listOf(ann);
  await list.getSessionModel(keyOf('bob'));
  await ann.leaveCircle();
  expect(ann.client.hub.sessions).toBeUndefined();
  await list.updatePinStatus(keyOf('bob'), true);
  expect((await list.getSessionModel(keyOf('bob')))?.alwaysTop).toBe(false);
});
