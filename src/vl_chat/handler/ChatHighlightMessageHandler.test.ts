import { expect, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { startGroup } from '../../../tests/clients/groups.ts';
import { keepChats, openChat } from '../../../tests/clients/openChat.ts';
import type { Person } from '../../../tests/clients/Person.ts';
import { newMessage } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import type { GroupDBISAR } from '../../chatcore/chat/privateGroups/GroupDBISAR.ts';
import { Nip19 } from '../../nostr/codecs/identifiers/Nip19.ts';

const HOUR = 3600;

test('the first unread message can be found until it was on the screen, also for who was just here', async ({
  ann,
  bob,
}) => {
  keepChats(ann);
  const group = await startGroup(ann, [bob]);
  const chat = await openChat(ann, group);
  await receive(ann, group, bob, 'seen', 30);
  vi.spyOn(ann.core.groups.chat, 'getSendPrivateGroupMessageEvent').mockReturnValue(
    new Promise(() => {}),
  );
  void chat.sendText('A signer takes its time');
  chat.dispose();
  await receive(ann, group, bob, 'new', 40);

  const again = await openChat(ann, group);
  expect(again).toBe(chat);
  const { highlights, sees } = again.highlightMessageHandler;
  expect(highlights.value).toMatchObject({ unreadMessageCount: 40, firstUnreadMessage: 'new 0' });
  sees(new Set(['new 39', 'new 38']));
  expect(highlights.value.unreadMessageCount).toBe(40);
  await again.jumpToHighlight('new 0');
  expect(again.dataController.getMessage('new 0')).toBeDefined();
  expect(highlights.value.unreadMessageCount).toBe(40);
  sees(new Set(['seen 29', 'new 0']));
  expect(highlights.value).toMatchObject({ unreadMessageCount: 0, firstUnreadMessage: undefined });
});

test('a message that comes late can be found above those that were missed before it', async ({
  ann,
  bob,
}) => {
  keepChats(ann);
  const group = await startGroup(ann, [bob]);
  await receive(ann, group, bob, 'missed', 3);
  const chat = await openChat(ann, group);
  chat.highlightMessageHandler.sees(new Set(['missed 0']));
  chat.dispose();
  await receive(ann, group, bob, 'late', 1);
  const { highlightMessageHandler } = await openChat(ann, group);
  const { firstUnreadMessage, unreadMessageCount } = highlightMessageHandler.highlights.value;
  expect([firstUnreadMessage, unreadMessageCount]).toEqual(['late 0', 1]);
});

test('each message that names the user can be found, the newest first, unless it is gone', async ({
  ann,
  bob,
}) => {
  keepChats(ann);
  const group = await startGroup(ann, [bob]);
  const link = `nostr:${Nip19.encodePubkey(ann.signer.publicKey)}`;
  await receive(ann, group, bob, link, 3);
  const { highlightMessageHandler } = await openChat(ann, group);
  const left = () => highlightMessageHandler.highlights.value.mentionMessageList;
  expect(left()).toEqual([`${link} 2`, `${link} 1`, `${link} 0`]);
  await ann.core.messages.deleteMessagesFromDB([`${link} 1`]);
  expect(left()).toEqual([`${link} 2`, `${link} 0`]);
  highlightMessageHandler.sees(new Set([`${link} 2`]));
  expect(left()).toEqual([`${link} 0`]);
});

test('a program that names the user without end leaves the last hundred to jump to', async ({
  ann,
  bob,
}) => {
  keepChats(ann);
  const group = await startGroup(ann, [bob]);
  const link = `nostr:${Nip19.encodePubkey(ann.signer.publicKey)}`;
  await receive(ann, group, bob, link, 120);
  const { highlightMessageHandler } = await openChat(ann, group);
  const { mentionMessageList } = highlightMessageHandler.highlights.value;
  expect(mentionMessageList).toHaveLength(100);
  expect(mentionMessageList[0]).toBe(`${link} 119`);
});

/** So many texts, with a notice and a text of the reader's own after each. */
async function receive(
  { client, core, signer }: Person,
  { privateGroupId }: GroupDBISAR,
  from: Person,
  text: string,
  count: number,
): Promise<void> {
  const now = Math.floor(Date.now() / 1000) - HOUR;
  const writers = [
    { sender: from.signer.publicKey, name: text },
    { sender: signer.publicKey, name: `notice after ${text}`, type: 'system' },
    { sender: signer.publicKey, name: `own ${text}` },
  ];
  for (let i = 0; i < count; i++)
    for (const { name, ...writer } of writers) {
      const message = newMessage({
        ...writer,
        messageId: `${name} ${i}`,
        decryptContent: `${name} ${i}`,
        groupId: privateGroupId,
        createTime: now + i,
        chatType: 1,
      });
      await core.messages.addMessage(message);
      client.hub.tell('didReceiveMessageCallback', message);
    }
}
