import { expect, vi } from 'vitest';
import { test } from '../../../../tests/clients/clients.ts';
import type { Person } from '../../../../tests/clients/Person.ts';
import { ScriptedRelay } from '../../../../tests/support/ScriptedRelay.ts';
import { update } from '../../common/database/recordType.ts';
import { MessageDBISAR } from '../messages/MessageDBISAR.ts';
import type { PrivateMessage } from './PrivateChat.ts';

const hello = (to: Person): PrivateMessage => ({
  receiver: to.signer.publicKey,
  type: 'text',
  content: 'hello',
});

test('a message reaches the other one and the own devices', async ({ ann, bob, peers }) => {
  const { contacts, messages } = ann.core;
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
  const heard = vi.spyOn(bob.callBacks.contacts, 'privateChatMessageCallBack');
  for (const person of [bob, bob, ann]) {
    const wrap = wraps().find(({ tags }) => tags[0]?.[1] === person.signer.publicKey);
    if (!wrap) throw new Error('Nothing was sent');
    const inner = await person.signer.openGiftWrap({ ...wrap, createdAt: wrap.created_at });
    await person.core.contacts.privateChat.handlePrivateMessage(inner);
  }
  expect(heard).toHaveBeenCalledTimes(1);
  const received = await bob.core.messages.loadMessagesFromDB({ receiver: ann.signer.publicKey });
  const plaintEvent = expect.any(String); // nobody else gets the signature
  expect(received).toEqual([{ ...sent, plaintEvent }]);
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

test('a message on its way when its author leaves has failed', async ({ ann, bob }) => {
  const relay = await ScriptedRelay.start((say, type, id) => {
    if (type === 'REQ') say('EOSE', id);
  });
  await ann.enterCircle(relay.url);
  const message = hello(bob);
  const { privateChat } = ann.core.contacts;
  const event = await privateChat.getSendMessageEvent(message);
  const sending = privateChat.sendPrivateMessage(message, event);
  await expect.poll(() => relay.heardOf('EVENT')).toMatchObject([{ kind: 1059 }]);
  await ann.enterCircle(relay.url);
  expect(await sending).toMatchObject({ status: false });
  const stored = await ann.core.messages.loadMessageDBFromDB(event.id);
  expect(stored).toMatchObject({ status: 2 });
});
