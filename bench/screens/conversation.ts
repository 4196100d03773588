import { Client } from '../../src/app/Client.ts';
import { MessageDBISAR, newMessage } from '../../src/chatcore/chat/messages/MessageDBISAR.ts';
import { put } from '../../src/chatcore/common/database/recordType.ts';
import {
  ChatSessionModelISAR,
  sessionOfGroup,
} from '../../src/vl_common/hub/ChatSessionModelISAR.ts';
import { middleOf, time } from '../timing.ts';
import { meetFriend, sendUnsent, textOf } from './friend.ts';
import { longTask } from './longTask.ts';
import { painted, shown } from './painted.ts';
import type { Screen } from './Screen.ts';

const MESSAGES = 20_000;
const UNREAD = 500;
const TIMES = 7;
const SCREENS = 40;
const LONG_TEXT = 'The quick brown fox. '.repeat(1428);

/** Two people who have written to each other for years. */
export const conversation: Screen = {
  async store(core, { client }) {
    if (!(client instanceof Client)) throw new Error('It has no call backs');
    const { account, circle } = core;
    const group = await meetFriend(client, core, UNREAD);
    const now = Math.floor(Date.now() / 1000);
    const messages = Array.from({ length: MESSAGES }, (_, i) =>
      newMessage({
        messageId: `${i}`.padStart(64, '0'),
        sender: group.members[(i >> 1) % 2],
        groupId: group.privateGroupId,
        content: textOf(i),
        decryptContent: textOf(i),
        createTime: now - (MESSAGES - i) * 60,
        chatType: 1,
      }),
    );
    while (messages.length)
      await circle.database.write(put(MessageDBISAR, ...messages.splice(0, 500)));
    const session = sessionOfGroup(group, account.currentPubKey);
    const row = { ...session, unreadCount: UNREAD, lastActivityTime: Date.now() };
    await circle.database.write(put(ChatSessionModelISAR, row));
  },

  async measure({ client, navigator }) {
    const row = (await shown('li button')) as HTMLElement;
    const open = () => {
      row.click();
      return shown('[data-id]');
    };
    const openings: number[] = [];
    while (openings.length < TIMES) {
      if (openings.length) await navigator.popToRoot();
      await rest();
      openings.push(await time(open));
    }
    await rest();
    const relay = client.login.state.value.core?.circle.relay ?? '';
    const arriving = await longTask(() => receive(relay));
    const reading = await longTask(readBack);
    const writing = await write();
    return [
      `tap on a chat of ${MESSAGES} to its newest page: ${middleOf(openings).toFixed(0)} ms`,
      `longest task while ${UNREAD} messages arrive there: ${arriving}`,
      `longest task while reading ${SCREENS} screens back: ${reading}`,
      `tap to the own message: ${writing.toFixed(0)} ms`,
      await type(),
    ];
  },
};

const scroller = () => document.querySelector('[data-id]')?.parentElement?.parentElement;
const field = () => document.querySelector('textarea') as HTMLTextAreaElement;

/** Until what follows has come to rest. */
async function rest(): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve, 400));
}

async function readBack(): Promise<void> {
  for (let i = 0; i < SCREENS; i++) {
    scroller()?.scrollBy({ top: -600 });
    for (let frames = 0; frames < 5; frames++) await painted();
  }
  await rest();
}

async function write(): Promise<number> {
  const times: number[] = [];
  for (let i = 0; i < TIMES; i++) {
    field().focus();
    document.execCommand('insertText', false, `Own ${i}`);
    await rest();
    times.push(
      await time(async () => {
        (field().nextElementSibling as HTMLElement).click();
        do await painted();
        while (!scroller()?.textContent?.includes(`Own ${i}`));
      }),
    );
  }
  return middleOf(times);
}

async function receive(relay: string): Promise<void> {
  sendUnsent(relay);
  while (!scroller()?.textContent?.includes(textOf(UNREAD - 1))) await painted();
  await rest();
}

/** Beside a bare field of the same size, by turns. */
async function type(): Promise<string> {
  const bare = document.createElement('textarea');
  const { font, width } = getComputedStyle(field());
  Object.assign(bare.style, { position: 'fixed', inset: '0', width, height: '240px', font });
  document.body.append(bare);
  const fields = [field(), bare].map((one) => ({ one, keys: [] as number[] }));
  for (const { one } of fields) {
    one.focus();
    document.execCommand('insertText', false, LONG_TEXT);
  }
  for (let round = 0; round < TIMES; round++) {
    for (const { one, keys } of fields) {
      bare.hidden = one !== bare;
      one.focus();
      one.setSelectionRange(one.value.length, one.value.length);
      await rest();
      for (let i = 0; i < 5; i++) {
        keys.push(
          await time(async () => {
            document.execCommand('insertText', false, 'a');
            await painted();
          }),
        );
      }
    }
  }
  const [ours = 0, theirs = 0] = fields.map(({ keys }) => middleOf(keys));
  return `key to letter with 30,000 characters: ${ours.toFixed(0)} ms, in a bare field ${theirs.toFixed(0)} ms`;
}
