import { newUser, UserDBISAR } from '../../src/chatcore/account/UserDBISAR.ts';
import type { ChatCoreManager } from '../../src/chatcore/ChatCoreManager.ts';
import { MessageDBISAR, newMessage } from '../../src/chatcore/chat/messages/MessageDBISAR.ts';
import { GroupDBISAR, newGroup } from '../../src/chatcore/chat/privateGroups/GroupDBISAR.ts';
import { put } from '../../src/chatcore/common/database/recordType.ts';
import { Nip19 } from '../../src/nostr/codecs/identifiers/Nip19.ts';
import { generate64RandomHexChars } from '../../src/nostr/Keychain.ts';
import {
  ChatSessionModelISAR,
  sessionOfGroup,
} from '../../src/vl_common/hub/ChatSessionModelISAR.ts';
import { middleOf, time } from '../timing.ts';
import { longTask } from './longTask.ts';
import { openCore } from './openCore.ts';
import { painted, rest, shown } from './painted.ts';
import type { Screen } from './Screen.ts';
import { typeLongText } from './typeLongText.ts';

const MEMBERS = 100;
const MESSAGES = 5000;
const MENTIONS = 400;
const PAIRS = 3;
const TIMES = 7;

/** Groups with many messages. Every second one was read to its end, and the others not at all. */
export const busyGroup: Screen = {
  async store(core) {
    const users = Array.from({ length: MEMBERS - 1 }, (_, i) => ({
      ...newUser(generate64RandomHexChars()),
      name: `Person ${i}`,
    }));
    await core.circle.database.write(put(UserDBISAR, ...users));
    const members = users.map(({ pubKey }) => pubKey);
    const ids: string[] = [];
    for (let pair = 0; pair < PAIRS; pair++)
      for (const unreadCount of [0, MESSAGES])
        ids.push(await storeGroup(core, members, unreadCount));
    await core.account.syncMe({ groupsList: ids });
  },

  async measure({ client, navigator }) {
    await shown('li button');
    const core = await openCore(client);
    const read: number[] = [];
    const unread: number[] = [];
    const jumps: number[] = [];
    for (let i = 0; i < 2 * PAIRS; i++) {
      await navigator.popToRoot();
      await rest();
      const row = document.querySelectorAll<HTMLElement>('li button')[i];
      const isUnread = row?.textContent?.includes('99+');
      const opening = await time(() => {
        row?.click();
        return shown('[data-id]');
      });
      await rest();
      (isUnread ? unread : read).push(opening);
      if (isUnread) jumps.push(await time(jumpToFirst));
    }
    const lists: number[] = [];
    while (lists.length < TIMES) {
      lists.push(await time(typeAt));
      document.execCommand('delete');
      await rest();
    }
    await typeAt();
    await mentionTen();
    const typing = await typeLongText(field());
    const { account, circle } = core;
    const groupId = account.me.groupsList.at(-1) ?? '';
    const links = [...account.userCache.keys()].slice(0, MEMBERS);
    const text = Array.from(
      { length: MENTIONS },
      (_, i) => `nostr:${Nip19.encodePubkey(links[i % MEMBERS] ?? '')}`,
    ).join(' ');
    const message = newMessage({
      messageId: 'many mentions',
      sender: links[1],
      groupId,
      decryptContent: text,
      createTime: Math.floor(Date.now() / 1000),
      chatType: 1,
    });
    await circle.database.write(put(MessageDBISAR, message));
    const receiving = await longTask(async () => {
      client.hub.tell('didReceiveMessageCallback', message);
      await rest();
    });
    return [
      `tap on a chat with ${MESSAGES} unread messages to its newest page: ${middleOf(unread).toFixed(0)} ms, with none ${middleOf(read).toFixed(0)} ms`,
      `tap to the first of them: ${middleOf(jumps).toFixed(0)} ms`,
      `"@" to the list of ${MEMBERS} members: ${middleOf(lists).toFixed(0)} ms`,
      `key to letter with 30,000 characters and ten mentions: ${typing}`,
      `longest task while a text with ${MENTIONS} mentions arrives: ${receiving}`,
    ];
  },
};

async function storeGroup(
  { account, circle }: ChatCoreManager,
  others: string[],
  unreadCount: number,
): Promise<string> {
  const me = account.currentPubKey;
  const group = newGroup({
    privateGroupId: generate64RandomHexChars(),
    name: 'Busy',
    owner: me,
    members: [me, ...others],
    isMLSGroup: true,
  });
  const now = Math.floor(Date.now() / 1000);
  const messages = Array.from({ length: MESSAGES }, (_, i) =>
    newMessage({
      messageId: `${i} in ${group.privateGroupId}`,
      sender: others[i % others.length],
      groupId: group.privateGroupId,
      decryptContent: `Message ${i}`,
      createTime: now - (MESSAGES - i) * 60,
      chatType: 1,
    }),
  );
  while (messages.length)
    await circle.database.write(put(MessageDBISAR, ...messages.splice(0, 500)));
  const session = { ...sessionOfGroup(group, me), unreadCount, createTime: now * 1000 };
  await circle.database.write(put(GroupDBISAR, group), put(ChatSessionModelISAR, session));
  return group.privateGroupId;
}

const scroller = () => document.querySelector('[data-id]')?.closest('[class*=scroller]');
const field = () => document.querySelector('textarea') as HTMLTextAreaElement;

async function jumpToFirst(): Promise<void> {
  document.querySelector<HTMLElement>('button[aria-label^="Unread: 5000"]')?.click();
  do await painted();
  while (!scroller()?.querySelector('[data-id^="0 in "]'));
}

async function typeAt(): Promise<void> {
  field().focus();
  document.execCommand('insertText', false, '@');
  await shown('main ul li button');
}

async function mentionTen(): Promise<void> {
  for (let i = 0; i < 10; i++) {
    field().focus();
    if (i) document.execCommand('insertText', false, '@');
    ((await shown('main ul li button')) as HTMLElement).click();
  }
}
