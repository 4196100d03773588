import { MessageDBISAR, newMessage } from '../../src/chatcore/chat/messages/MessageDBISAR.ts';
import type { GroupDBISAR } from '../../src/chatcore/chat/privateGroups/GroupDBISAR.ts';
import { put } from '../../src/chatcore/common/database/recordType.ts';
import { textOf } from './friend.ts';
import { shown, timeFromTap } from './painted.ts';
import type { Screen } from './Screen.ts';
import { storeChats } from './storeChats.ts';

const CHATS = 100;
const MESSAGES = 50;
const ON_THE_SCREEN = 8;
/** In milliseconds. Then the next start knows what was on the screen. */
const KEEPING = 3000;

export const chatList: Screen = {
  starts: 5,

  async store(core) {
    const groups = await storeChats(core, CHATS);
    await core.circle.database.write(put(MessageDBISAR, ...groups.flatMap(messagesOf)));
  },

  async measure() {
    await shown(`li[aria-posinset="${ON_THE_SCREEN}"]`);
    const time = performance.now().toFixed(0);
    await new Promise((resolve) => setTimeout(resolve, KEEPING));
    const opening = await timeFromTap(await shown('li button'), '[data-id]');
    return [
      `start of the app to ${ON_THE_SCREEN} of ${CHATS} chats: ${time} ms`,
      `first tap on a chat of ${MESSAGES} to its messages: ${opening.toFixed(0)} ms`,
    ];
  },
};

/** Returns the messages of a chat, a minute apart. */
function messagesOf({ members, privateGroupId, updateTime }: GroupDBISAR) {
  return Array.from({ length: MESSAGES }, (_, i) =>
    newMessage({
      messageId: `${privateGroupId.slice(4)}${`${i}`.padStart(4, '0')}`,
      sender: members[i % 2],
      groupId: privateGroupId,
      content: textOf(i),
      decryptContent: textOf(i),
      createTime: updateTime - (MESSAGES - i) * 60,
      read: true,
      chatType: 1,
    }),
  );
}
