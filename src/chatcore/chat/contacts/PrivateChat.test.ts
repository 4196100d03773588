import { expect, vi } from 'vitest';
import { test } from '../../../../tests/clients/clients.ts';
import type { Person } from '../../../../tests/clients/Person.ts';
import { update } from '../../common/database/recordType.ts';
import { MessageDBISAR, MessageStatus } from '../messages/MessageDBISAR.ts';
import type { PrivateMessage } from './PrivateChat.ts';

const hello = (to: Person): PrivateMessage => ({
  receiver: to.signer.publicKey,
  type: 'text',
  content: 'hello',
});

test('a message reaches the other one and the own devices', async ({ ann, bob, peers }) => {
  const { contacts, messages } = ann.core;
  const heard = vi.spyOn(bob.callBacks.contacts, 'privateChatMessageCallBack');
  const told = vi.spyOn(ann.callBacks.contacts, 'privateChatMessageCallBack');
  const changed = vi.spyOn(ann.callBacks.contacts, 'chatMessageUpdateCallBack');
  const message = { ...hello(bob), replyId: 'first', lifetime: 3600 };
  const event = await contacts.privateChat.getSendMessageEvent(message);
  const result = await contacts.privateChat.sendPrivateMessage(message, event);
  expect(result).toMatchObject({ eventId: event.id, status: true });
  expect(told.mock.calls).toEqual([[expect.objectContaining({ status: 0 })]]);
  expect(changed.mock.calls).toEqual([[expect.objectContaining({ status: 1 }), event.id]]);

  const wraps = () => peers.relay.events().filter(({ kind }) => kind === 1059);
  await expect.poll(() => wraps().length).toBe(2);
  const sent = await messages.loadMessageDBFromDB(event.id);
  for (const person of [bob, bob, ann]) {
    const wrap = wraps().find(({ tags }) => tags[0]?.[1] === person.signer.publicKey);
    if (!wrap) throw new Error('Nothing was sent');
    const inner = await person.signer.openGiftWrap({ ...wrap, createdAt: wrap.created_at });
    await person.core.contacts.privateChat.handlePrivateMessage(inner);
  }
  expect(heard).toHaveBeenCalledTimes(1);
  const received = await bob.core.messages.loadMessagesFromDB({ receiver: ann.signer.publicKey });
  // Nobody else gets the signature, nor the relay's answer.
  const others = { plaintEvent: expect.any(String), sendOkEvent: undefined };
  expect(received).toEqual([{ ...sent, ...others }]);
  expect(await messages.loadMessageDBFromDB(event.id)).toEqual(sent);
});

test('a message is on disk, with what belongs to it, before anybody else can read it', async ({
  ann,
  bob,
}) => {
  const { connect, database } = ann.core.circle;
  const { privateChat } = ann.core.contacts;
  const event = await privateChat.getSendMessageEvent(hello(bob));
  const waiting: unknown[] = [];
  const send = vi.spyOn(connect, 'sendEvent').mockImplementation(async ({ id }) => {
    waiting.push(...database.getBuffers(MessageDBISAR));
    return { eventId: id, status: true, message: '' };
  });
  const isThis = 'WHERE messageId = ?';
  const alongside = () => [update(MessageDBISAR, { subType: 'also' }, isThis, [event.id])];
  await privateChat.sendPrivateMessage(hello(bob), event, { alongside });
  expect(send).toHaveBeenCalled();
  expect(waiting).toEqual([]);
  expect(await database.find(MessageDBISAR, isThis, [event.id])).toMatchObject([
    { subType: 'also' },
  ]);
});

test('a message that cannot be wrapped has failed, and can take its place later', async ({
  ann,
  bob,
}) => {
  const { privateChat } = ann.core.contacts;
  const changed = vi.spyOn(ann.callBacks.contacts, 'chatMessageUpdateCallBack');
  const message = hello(bob);
  const event = await privateChat.getSendMessageEvent(message);
  const encrypt = vi
    .spyOn(ann.signer, 'encryptNip44')
    .mockRejectedValueOnce(new Error('No answer'));
  const failure = { eventId: event.id, status: false, message: 'No answer' };
  expect(await privateChat.sendPrivateMessage(message, event)).toEqual(failure);
  expect(changed.mock.lastCall).toEqual([expect.objectContaining({ status: 2 }), event.id]);

  const better = { ...message, content: 'hello again' };
  const next = await privateChat.getSendMessageEvent(better);
  const replacing = { replaceMessageId: event.id };
  expect(await privateChat.sendPrivateMessage(better, next, replacing)).toMatchObject({
    status: true,
  });
  const chat = await ann.core.messages.loadMessagesFromDB({ receiver: message.receiver });
  expect(chat).toMatchObject([{ messageId: next.id, decryptContent: 'hello again', status: 1 }]);
  expect(await privateChat.sendPrivateMessage(better, next, replacing)).toMatchObject({
    message: 'The message to be replaced was not found',
  });
  encrypt.mockRestore();
});

test('a message whose answer is missing goes again as soon as the relay is back', async ({
  ann,
  bob,
  peers,
  relay,
}) => {
  await ann.enterCircle(relay.url);
  relay.toClient = (frame) => (frame[0] === 'OK' ? [] : [frame]);
  const message = hello(bob);
  const { privateChat } = ann.core.contacts;
  const event = await privateChat.getSendMessageEvent(message);
  const sending = privateChat.sendPrivateMessage(message, event);
  const wraps = () => peers.relay.events().filter(({ kind }) => kind === 1059).length;
  await expect.poll(wraps).toBe(1);
  await ann.leaveCircle();
  expect(await sending).toMatchObject({ status: false, isUnanswered: true });

  relay.toClient = (frame) => [frame];
  await ann.enterCircle(relay.url);
  const status = async () => (await ann.core.messages.loadMessageDBFromDB(event.id))?.status;
  await expect.poll(status).toBe(MessageStatus.sent);
  expect(wraps()).toBeGreaterThan(1);
});

test('what is written quickly stays in its order, also when the app starts anew in between', async ({
  ann,
  bob,
}) => {
  const texts = Array.from({ length: 20 }, (_, i) => `${i}`);
  for (const content of texts) {
    if (content === '19') await ann.restartApp();
    const { privateChat } = ann.core.contacts;
    const message = { ...hello(bob), content };
    const event = await privateChat.getSendMessageEvent(message);
    await privateChat.sendPrivateMessage(message, event, { isLocal: true });
  }
  const { publicKey: receiver } = bob.signer;
  const chat = await ann.core.messages.loadMessagesFromDB({ receiver, since: 0 });
  expect(chat.map(({ content }) => content)).toEqual(texts);
  expect(new Set(chat.map(({ createTime }) => createTime)).size).toBe(texts.length);
});
