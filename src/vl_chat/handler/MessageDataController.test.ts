import { expect, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { openChat, textsIn } from '../../../tests/clients/openChat.ts';
import type { Person } from '../../../tests/clients/Person.ts';
import {
  ChatType,
  MessageDBISAR,
  MessageStatus,
  newMessage,
} from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { MessageType } from '../../chatcore/chat/messages/MessageType.ts';
import { newGroup } from '../../chatcore/chat/privateGroups/GroupDBISAR.ts';
import { put } from '../../chatcore/common/database/recordType.ts';
import { nextTask } from '../../platform/threads/nextTask.ts';

const group = newGroup({ privateGroupId: 'trip' });

/** Three in each second, by somebody whose key comes before all others. */
function message(i: number, changes: Partial<MessageDBISAR> = {}): MessageDBISAR {
  return newMessage({
    messageId: `id ${i}`,
    sender: '00'.repeat(32),
    groupId: group.privateGroupId,
    decryptContent: `${i}`,
    createTime: 1_770_000_000 + Math.floor(i / 3),
    chatType: ChatType.privateGroup,
    ...changes,
  });
}

const store = ({ core }: Person, ...messages: MessageDBISAR[]) =>
  core.circle.database.write(put(MessageDBISAR, ...messages));

const countdown = (from: number, to: number) =>
  Array.from({ length: from - to + 1 }, (_, i) => `${from - i}`);

async function arrive(person: Person, arrived: MessageDBISAR): Promise<void> {
  await store(person, arrived);
  person.callBacks.groups.groupMessageCallBack(arrived);
}

test('the history is read page by page to its first message, in the order in which it was stored', async ({
  ann,
}) => {
  const broken = { type: 'template', decryptContent: '{"type": "8", "content": 4}' };
  await store(
    ann,
    ...countdown(59, 0)
      .reverse()
      .map((i) => message(Number(i), i === '30' ? broken : {})),
  );
  const { dataController } = await openChat(ann, group);
  expect(dataController.loaded.value).toMatchObject({
    hasMoreOldMessage: true,
    hasMoreNewMessage: false,
  });
  // Asked for at once, they still come one after the other.
  await Promise.all(countdown(5, 1).map(() => dataController.loadMoreMessage()));
  expect(dataController.loaded.value.hasMoreOldMessage).toBe(false);
  const ids = dataController.loaded.value.messages.map(({ id }) => id);
  expect(ids).toEqual(countdown(59, 0).map((i) => `id ${i}`));
  expect(dataController.getMessage('id 30')).toMatchObject({
    metadata: { type: 'unknown' },
  });
});

test('people read messages of one second in the same order, in whatever order they came', async ({
  ann,
  bob,
}) => {
  const from = (name: string) => ({ sender: name.repeat(32), createTime: 1_770_000_000 });
  const notice = message(0, { ...from('a0'), type: MessageType.system });
  const [bobs, cids] = [message(1, from('b0')), message(2, from('c0'))];
  // Another app does not take a second for each of them.
  const [dans, dansNext] = [message(3, from('d0')), message(4, from('d0'))];
  const order = [notice, dansNext, dans, cids, bobs].map(({ messageId }) => messageId);
  const first = { [ann.signer.publicKey]: [cids, dans, notice], [bob.signer.publicKey]: [bobs] };
  for (const person of [ann, bob]) {
    const stored = first[person.signer.publicKey] ?? [];
    await store(person, ...stored);
    const { dataController } = await openChat(person, group);
    for (const one of [notice, dans, bobs, dansNext, cids])
      if (!stored.includes(one)) await arrive(person, one);
    const shown = () => dataController.loaded.value.messages.map(({ id }) => id);
    await vi.waitFor(() => expect(shown()).toEqual(order));
    // The next start reads them all from the disk.
    const again = await person.core.messages.loadMessagesFromDB({ groupId: group.privateGroupId });
    expect(again.map(({ messageId }) => messageId)).toEqual(order);
  }
});

test('what comes while a conversation opens does not hide what was there', async ({ ann }) => {
  await store(ann, message(0), message(1), message(2));
  vi.spyOn(ann.core.circle.database, 'find').mockImplementationOnce(async () => {
    ann.callBacks.groups.groupMessageCallBack(message(2));
    await nextTask();
    return []; // there is no draft
  });
  expect(textsIn(await openChat(ann, group))).toEqual(['2', '1', '0']);
});

test('a jump into the past shows what is around it, and the way back all that has come', async ({
  ann,
}) => {
  await store(
    ann,
    ...countdown(99, 0)
      .reverse()
      .map((i) => message(Number(i))),
  );
  const chat = await openChat(ann, group);
  const { dataController } = chat;
  const newest = dataController.loaded.value;
  await chat.scrollToMessage('nobody has stored this one');
  expect(dataController.loaded.value).toBe(newest);

  await chat.scrollToMessage('id 40');
  const around = textsIn(chat);
  expect(around).toEqual(countdown(Number(around[0]), Number(around.at(-1))));
  expect(around).toContain('40');
  expect(dataController.loaded.value).toMatchObject({
    hasMoreOldMessage: true,
    hasMoreNewMessage: true,
  });

  await arrive(ann, message(100));
  await dataController.loadMoreMessage({ isLoadOlderData: false });
  const further = textsIn(chat);
  expect(further.length).toBeGreaterThan(around.length);
  expect(further).toEqual(countdown(Number(further[0]), Number(around.at(-1))));

  await chat.scrollToNewestMessage();
  expect(textsIn(chat)[0]).toBe('100');
  await arrive(ann, message(101));
  await vi.waitFor(() => expect(textsIn(chat).slice(0, 3)).toEqual(['101', '100', '99']));
});

test('whoever returns from far up has little loaded, and nothing is left out', async ({ ann }) => {
  await store(ann, ...Array.from({ length: 200 }, (_, i) => message(i)));
  const chat = await openChat(ann, group);
  const { dataController: controller } = chat;
  controller.readerMoved(true);
  while (controller.loaded.value.hasMoreOldMessage) await controller.loadMoreMessage();
  await arrive(ann, message(200));
  await vi.waitFor(() => expect(textsIn(chat)).toEqual(countdown(200, 0)));

  controller.readerMoved(false);
  expect(textsIn(chat).length).toBeLessThan(120);
  await controller.loadMoreMessage();
  const shown = textsIn(chat);
  expect(shown).toEqual(countdown(200, Number(shown.at(-1))));
});

test('a message that has long waited for the relay leaves no gap on the way back', async ({
  ann,
}) => {
  const waiting = { sender: ann.signer.publicKey, status: MessageStatus.sending };
  const all = countdown(59, 0);
  await store(ann, ...all.map((i) => message(Number(i), i === '20' ? waiting : {})).reverse());
  const { dataController } = await openChat(ann, group, 'id 20');
  expect(dataController.getMessage('id 20')?.status).toBe('sending');
  await dataController.insertFirstPageMessages();
  expect(dataController.getMessage('id 20')).toBeUndefined();
  while (dataController.loaded.value.hasMoreOldMessage) await dataController.loadMoreMessage();
  expect(dataController.loaded.value.messages.map(({ id }) => id)).toEqual(
    all.map((i) => `id ${i}`),
  );
});

test('what comes, changes and goes while a page is read is neither lost nor doubled', async ({
  ann,
}) => {
  await store(
    ann,
    ...countdown(39, 0)
      .reverse()
      .map((i) => message(Number(i))),
  );
  const chat = await openChat(ann, group);
  const loading = chat.dataController.loadMoreMessage();
  await arrive(ann, message(40));
  ann.callBacks.groups.groupMessageCallBack(message(40));
  await ann.core.messages.deleteMessagesFromDB(['id 22']);
  const changed = message(39, { decryptContent: 'changed' });
  ann.callBacks.groups.groupMessageUpdateCallBack(changed, changed.messageId);
  await loading;
  await vi.waitFor(() => expect(textsIn(chat).slice(0, 3)).toEqual(['40', 'changed', '38']));
  expect(textsIn(chat)).not.toContain('22');
  expect(new Set(textsIn(chat)).size).toBe(textsIn(chat).length);
});

test('messages disappear in their time, also those that last for months', async ({ ann }) => {
  const now = Math.floor(Date.now() / 1000);
  const lasting = [-10, 1, 90 * 86_400];
  await store(ann, ...lasting.map((time, i) => message(i, { expiration: now + time })));
  const chat = await openChat(ann, group);
  expect(textsIn(chat)).toEqual(['2', '1']);
  await vi.waitFor(() => expect(textsIn(chat)).toEqual(['2']), 3000);
  chat.dispose();
});

test('what has disappeared does not stand between the reader and what is left', async ({ ann }) => {
  const now = Math.floor(Date.now() / 1000);
  const isLeft = (i: number) => i < 20 || (i >= 60 && i < 70);
  await store(
    ann,
    ...Array.from({ length: 120 }, (_, i) => message(i, isLeft(i) ? {} : { expiration: now - 10 })),
  );
  const chat = await openChat(ann, group);
  for (let page = 0; page < 3; page++) await chat.dataController.loadMoreMessage();
  expect(textsIn(chat)).toEqual([...countdown(69, 60), ...countdown(19, 0)]);
});

test('when all that is loaded disappears at once, what is older comes', async ({ ann }) => {
  const soon = Math.floor(Date.now() / 1000) + 2;
  await store(
    ann,
    ...Array.from({ length: 60 }, (_, i) => message(i, i < 30 ? {} : { expiration: soon })),
  );
  const chat = await openChat(ann, group);
  expect(textsIn(chat)[0]).toBe('59');
  await vi.waitFor(() => expect(textsIn(chat)[0]).toBe('29'), 4000);
  chat.dispose();
});

test('what is gone is not quoted any longer', async ({ ann }) => {
  const soon = Math.floor(Date.now() / 1000) + 2;
  await store(
    ann,
    message(0),
    message(1, { expiration: soon }),
    message(2, { replyId: 'id 0' }),
    message(3, { replyId: 'id 1' }),
  );
  const chat = await openChat(ann, group);
  const { dataController, replyHandler } = chat;
  const quotes = () => dataController.loaded.value.messages.map((one) => one.repliedMessage?.id);
  expect(quotes()).toEqual(['id 1', 'id 0', undefined, undefined]);
  replyHandler.updateReplyMessage(dataController.getMessage('id 0'));
  await ann.core.messages.deleteMessagesFromDB(['id 0']);
  await vi.waitFor(() => expect(quotes()).toEqual(['id 1', undefined, undefined]));
  expect(replyHandler.repliedMessage.value).toBeUndefined();
  await vi.waitFor(() => expect(quotes()).toEqual([undefined, undefined]), 4000);
  chat.dispose();
});

test('all photos of a chat are found, but never read at once: cards between them may be very long', async ({
  ann,
}) => {
  const photo = { type: 'encryptedImage', decryptSecret: 'k', sender: ann.signer.publicKey };
  const ids = countdown(250, 0);
  const photos = ids.map((i) => message(Number(i), { ...photo, decryptContent: 's3://a/b' }));
  await store(ann, ...photos.reverse());
  const { dataController } = await openChat(ann, group);
  const reading = vi.spyOn(ann.core.messages, 'loadMessagesFromDB');
  const pictures = await dataController.loadPictures();
  expect(pictures.map(({ id }) => id)).toEqual(ids.map((i) => `id ${i}`));
  const pages = await Promise.all(reading.mock.results.map(({ value }) => value));
  expect(Math.max(...pages.map(({ length }) => length))).toBeLessThan(110);
});
