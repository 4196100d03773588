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
import { openCore } from './openCore.ts';
import { frames, painted, rest, shown, timeFromTap } from './painted.ts';
import type { Screen } from './Screen.ts';
import { typeLongText } from './typeLongText.ts';

const MESSAGES = 20_000;
const UNREAD = 500;
const TIMES = 7;
const SCREENS = 20;
/** In pixels, with each frame. */
const STEP = 40;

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
    const row = await shown('li button');
    const openings: number[] = [];
    while (openings.length < TIMES) {
      if (openings.length) await navigator.popToRoot();
      await rest();
      openings.push(await timeFromTap(row, '[data-id]'));
    }
    await rest();
    const { relay } = (await openCore(client)).circle;
    const arriving = await longTask(() => receive(relay));
    const reading = await readBack();
    const writing = await write();
    return [
      `tap on a chat of ${MESSAGES} to its newest page: ${middleOf(openings).toFixed(0)} ms`,
      `longest task while ${UNREAD} messages arrive there: ${arriving}`,
      `longest frame while reading ${SCREENS} screens back: ${Math.max(...reading).toFixed(0)} ms`,
      `frames over 17 ms meanwhile: ${reading.filter((time) => time > 17).length} of ${reading.length}`,
      `tap to the own message: ${writing.toFixed(0)} ms`,
      `key to letter with 30,000 characters: ${await typeLongText(field())}`,
    ];
  },
};

const scroller = () => document.querySelector('[data-id]')?.closest('[class*=scroller]');
const field = () => document.querySelector('textarea') as HTMLTextAreaElement;

/** Scrolls back as a finger does, without a pause. Returns how long each frame took. */
function readBack(): Promise<number[]> {
  let left = SCREENS * innerHeight;
  return frames(() => {
    scroller()?.scrollBy({ top: -STEP });
    left -= STEP;
    return left > 0;
  });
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
  await sendUnsent(relay);
  while (!scroller()?.textContent?.includes(textOf(UNREAD - 1))) await painted();
  await rest();
}
