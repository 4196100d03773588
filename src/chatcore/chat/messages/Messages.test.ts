import { expect, vi } from 'vitest';
import { test } from '../../../../tests/clients/clients.ts';
import { linesIn, say, startGroup } from '../../../../tests/clients/groups.ts';
import { currentUnixTimestampSeconds } from '../../../nostr/currentUnixTimestampSeconds.ts';
import { Event } from '../../../nostr/Event.ts';
import { CALL_SIGNAL } from '../../../nostr/signedKinds.ts';
import { put } from '../../common/database/recordType.ts';
import { CallMessage } from '../calls/CallMessage.ts';
import { ChatType, newMessage } from './MessageDBISAR.ts';
import type { MessageWindow } from './messageWindow.ts';

const idsOf = (messages: { messageId: string }[]) =>
  messages.map(({ messageId }) => messageId).join('');

test('pages hold each message once, in order, and end with a whole second', async ({ ann }) => {
  const { messages } = ann.core;
  const me = ann.signer.publicKey;
  // Stored in the order of the letters.
  const times = { a: 10, b: 30, c: 20, d: 20, e: 20, f: 40 };
  for (const [messageId, createTime] of Object.entries(times)) {
    const type = messageId === 'b' ? 'image' : 'text';
    messages.saveMessageToDB(newMessage({ messageId, groupId: 'group', createTime, type }));
    const [sender, receiver] = messageId < 'c' ? [me, 'bob'] : ['bob', me];
    const privateId = messageId.toUpperCase();
    messages.saveMessageToDB(newMessage({ messageId: privateId, sender, receiver, createTime }));
  }
  messages.saveMessageToDB(newMessage({ messageId: 'x', sender: me, receiver: me, createTime: 1 }));
  await messages.updateMessage('c', { read: true });

  const cases: [MessageWindow, string][] = [
    [{ groupId: 'group' }, 'fbedca'],
    [{ groupId: 'group', limit: 2 }, 'fb'],
    [{ groupId: 'group', limit: 3 }, 'fbedc'],
    [{ groupId: 'group', limit: 3, until: 20 }, 'a'],
    [{ groupId: 'group', limit: 2, since: 10 }, 'cde'],
    [{ groupId: 'group', since: 20, until: 40 }, 'b'],
    [{ groupId: 'group', limit: 1, messageTypes: ['image'] }, 'b'],
    [{ receiver: 'bob' }, 'FBEDCA'],
    [{ receiver: 'bob', limit: 3 }, 'FBEDC'],
    [{ receiver: me, limit: 1 }, 'x'],
    [{ groupId: 'unknown' }, ''],
  ];
  for (const [window, expected] of cases) {
    expect(idsOf(await messages.loadMessagesFromDB(window)), JSON.stringify(window)).toBe(expected);
  }
});

test('changes made at once all stay, and none brings a deleted message back', async ({ ann }) => {
  const { messages } = ann.core;
  const deleted = vi.spyOn(ann.callBacks.messages, 'deleteCallBack');
  messages.saveMessageToDB(newMessage({ messageId: 'a', status: 0 }));
  await Promise.all([
    messages.updateMessage('a', { status: 1 }),
    messages.updateMessage('a', { read: true }),
    messages.updateMessage('a', { previewData: '{}' }),
  ]);
  const changed = { status: 1, read: true, previewData: '{}' };
  expect(await messages.loadMessageDBFromDB('a')).toMatchObject(changed);
  expect(await messages.addMessage(newMessage({ messageId: 'a' }))).toBe(false);
  expect(await messages.loadMessageDBFromDB('a')).toMatchObject(changed);

  messages.saveMessageToDB(newMessage({ messageId: 'waiting' }));
  const ids = ['waiting', 'a', 'unknown'];
  await Promise.all([messages.deleteMessagesFromDB(ids), messages.updateMessage('a', changed)]);
  expect(idsOf(deleted.mock.calls.flat(2))).toBe('waitinga');
  expect(await messages.loadMessageDBFromDBWithMsgIds(ids)).toEqual([]);
});

test('nobody fills one second of a chat with thousands of texts and calls: its screen has to read them all', async ({
  ann,
  bob,
  peers,
}) => {
  const chat = await startGroup(ann, [bob]);
  await bob.leaveCircle();
  const createdAt = currentUnixTimestampSeconds() - 60;
  const call = Object.entries({ type: 'disconnect', p: bob.signer.publicKey });
  for (let i = 0; i < 40; i++) {
    const drafts = [
      { kind: 9, content: `${i}` },
      { kind: CALL_SIGNAL, tags: [...call, ['e', `${i}`]], content: '{"reason":"timeout"}' },
    ];
    for (const draft of drafts) {
      const event = await Event.from({ ...draft, createdAt }, ann.signer);
      await ann.core.groups.chat.sendMessageToMLSGroup(chat, event);
    }
  }
  await say(ann, chat, 'Hello');
  await bob.enterCircle(peers.relayUrl);
  const texts = () => linesIn(bob, chat, 'text');
  await vi.waitFor(async () => expect(await texts()).toContain('Hello'), 20_000);
  const { privateGroupId } = chat;
  const countAt = async (time: number) => {
    const window = { groupId: privateGroupId, until: time + 1, limit: 1 };
    return (await bob.core.messages.loadMessagesFromDB(window)).length;
  };
  expect(await countAt(createdAt)).toBe(50);

  // These rang when the app was closed.
  const startTime = createdAt - 60;
  const rang = {
    privateGroupId,
    sender: ann.signer.publicKey,
    startTime,
    media: 'audio',
    state: 2,
  };
  const calls = Array.from({ length: 60 }, (_, i) => ({ ...rang, offerId: `${i}`.repeat(9) }));
  await bob.core.circle.database.write(put(CallMessage, ...calls));
  await bob.enterCircle(peers.relayUrl);
  expect(await countAt(startTime)).toBe(50);
});

test('what blocked people write comes into no kind of chat', async ({ ann }) => {
  const { account, messages } = ann.core;
  const come = (time: string) =>
    Object.entries(ChatType).map(([name, chatType]) =>
      messages.addMessage(newMessage({ messageId: `${name} ${time}`, sender: 'bob', chatType })),
    );
  await account.blockList.addToBlockList('bob');
  expect(new Set(await Promise.all(come('while blocked')))).toEqual(new Set([false]));
  await account.blockList.removeBlockList(['bob']);
  expect(new Set(await Promise.all(come('later')))).toEqual(new Set([true]));
});

test('nor with thousands of new names for a group, and each is told', async ({ ann }) => {
  const { messages } = ann.core;
  const notice = newMessage({ messageId: 'notice', groupId: 'group', createTime: 10 });
  const times = Array.from({ length: 120 }, () => messages.withRoomFor(notice).createTime);
  expect([10, 11, 12].map((time) => times.filter((one) => one === time).length)).toEqual([
    50, 50, 20,
  ]);
});

test('a message is deleted for everybody, or for nobody', async ({ ann }) => {
  const { circle, messages } = ann.core;
  const send = vi.spyOn(circle.connect, 'sendEvent');
  for (const messageId of ['first', 'second']) messages.saveMessageToDB(newMessage({ messageId }));
  expect(await messages.deleteMessageFromRelay('first')).toMatchObject({ status: true });
  expect(send.mock.lastCall?.[0]).toMatchObject({ kind: 5, content: '', tags: [['e', 'first']] });
  expect(await messages.loadMessageDBFromDB('first')).toBeUndefined();

  circle.connect.closeConnect(circle.relay);
  expect(await messages.deleteMessageFromRelay('second')).toMatchObject({ status: false });
  expect(await messages.loadMessageDBFromDB('second')).toBeDefined();
});

test('what has not reached the relay counts as unsent, and what the app tells never does', async ({
  ann,
  bob,
  relay,
}) => {
  await ann.enterCircle(relay.url);
  const chat = await startGroup(ann, [bob]);
  await say(ann, chat, 'Hi');
  const { messages } = ann.core;
  expect(await messages.hasUnsent()).toBe(false);
  relay.goAway();
  const saying = say(ann, chat, 'Are you there?');
  await expect.poll(() => messages.hasUnsent()).toBe(true);
  relay.comeBack();
  await saying;
  await expect.poll(() => messages.hasUnsent()).toBe(false);
});
