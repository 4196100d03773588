import { MessageDBISAR, newMessage } from '../../src/chatcore/chat/messages/MessageDBISAR.ts';
import { put } from '../../src/chatcore/common/database/recordType.ts';
import { middleOf, time } from '../timing.ts';
import { drawPhoto } from './drawPhoto.ts';
import { textOf } from './friend.ts';
import { rest, shown } from './painted.ts';
import type { Screen } from './Screen.ts';
import { storeChats } from './storeChats.ts';
import { uploadLocked } from './uploadLocked.ts';

const MESSAGES = 1000;
const ROUNDS = 7;

/** Two chats: one with nothing but photos, and one with as many texts. */
export const photoChat: Screen = {
  async store(core, app) {
    const photo = await uploadLocked(app, core, await drawPhoto(2048, 1536));
    const contents = [
      (i: number) => ({
        type: 'encryptedImage',
        decryptContent: `${photo.url}?width=2048&height=1536#${i}`,
        decryptSecret: photo.decryptKey,
        decryptNonce: photo.decryptNonce,
      }),
      (i: number) => ({ decryptContent: textOf(i) }),
    ];
    const groups = await storeChats(core, contents.length);
    const messages = groups.flatMap(({ members, privateGroupId, updateTime }, chat) =>
      Array.from({ length: MESSAGES }, (_, i) =>
        newMessage({
          messageId: `${i} in ${privateGroupId}`,
          sender: members[i % 2],
          groupId: privateGroupId,
          createTime: updateTime - (MESSAGES - i) * 60,
          read: true,
          chatType: 1,
          ...contents[chat]?.(i),
        }),
      ),
    );
    await core.circle.database.write(put(MessageDBISAR, ...messages));
  },

  async measure({ navigator }) {
    await shown('li[aria-posinset="2"]');
    const times: [number[], number[]] = [[], []];
    for (let round = 0; round < ROUNDS; round++) {
      for (const [i, chat] of times.entries()) {
        await rest();
        const row = await shown(`li[aria-posinset="${i + 1}"] button`);
        const open = () => {
          (row as HTMLElement).click();
          return shown('[data-id]');
        };
        chat.push(await time(open));
        await rest();
        await navigator.popToRoot();
      }
    }
    const [photos, texts] = times.map((chat) => middleOf(chat).toFixed(0));
    return [`tap on a chat with ${MESSAGES} photos: ${photos} ms, with texts ${texts} ms`];
  },
};
