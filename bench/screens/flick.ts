import { MessageDBISAR, newMessage } from '../../src/chatcore/chat/messages/MessageDBISAR.ts';
import { put } from '../../src/chatcore/common/database/recordType.ts';
import { time } from '../timing.ts';
import { drawPhoto } from './drawPhoto.ts';
import { openCore } from './openCore.ts';
import { frames, painted, shown } from './painted.ts';
import type { Screen } from './Screen.ts';
import { storeChats } from './storeChats.ts';
import { uploadLocked } from './uploadLocked.ts';

const PHOTOS = 40;
/** In bytes. */
const SIZE = 600_000;
/** In pixels, with each frame. */
const SPEED = 250;

/** A friend's photos, which were never looked at: past all of them, and then to the ones where the finger stops. */
export const flick: Screen = {
  network: { megabits: 8, delay: 50 },

  async store(core, app) {
    const photo = await drawPhoto(2048, 1536);
    const room = new Uint8Array(Math.max(0, SIZE - photo.size)); // behind the picture nobody reads it
    const { url, decryptKey, decryptNonce } = await uploadLocked(
      app,
      core,
      new Blob([photo, room]),
    );
    const [group] = await storeChats(core, 1);
    if (!group) return;
    const { members, privateGroupId: groupId, updateTime } = group;
    const messages = Array.from({ length: PHOTOS }, (_, i) =>
      newMessage({
        messageId: `${i}`.padStart(64, '0'),
        sender: members[1],
        groupId,
        createTime: updateTime - (PHOTOS - i) * 60,
        read: true,
        chatType: 1,
        type: 'encryptedImage',
        decryptContent: `${url}?width=2048&height=1536&count=${i}`,
        decryptSecret: decryptKey,
        decryptNonce,
      }),
    );
    await core.circle.database.write(put(MessageDBISAR, ...messages));
  },

  async measure(app) {
    ((await shown('li button')) as HTMLElement).click();
    const list = scrollerOf(await shown('[data-id]'));
    await frames(() => {
      list.scrollBy(0, -SPEED);
      return document.querySelectorAll('[data-id]').length < PHOTOS || !isAtTop(list);
    });
    const photos = seen().length;
    const showing = await time(async () => {
      while (!seen().every(isThere)) await painted();
    });
    const core = await openCore(app.client);
    const [{ decryptContent: url } = { decryptContent: '' }] =
      await core.circle.database.find(MessageDBISAR);
    const fetching = await time(() =>
      Promise.all(
        Array.from({ length: photos }, async (_, i) =>
          (await fetch(`${url}&bare=${i}`)).arrayBuffer(),
        ),
      ),
    );
    const seconds = (showing / 1000).toFixed(1);
    return [
      `after a flick through ${PHOTOS} photos, the ${photos} on the screen: ${seconds} s`,
      `that is ${(showing / fetching).toFixed(2)} times as long as fetching them`,
    ];
  },
};

function scrollerOf(row: Element): Element {
  let list = row;
  while (list.parentElement && getComputedStyle(list).overflowY !== 'auto')
    list = list.parentElement;
  return list;
}

/** The newest message is at 0, and all others above it. */
function isAtTop({ scrollTop, scrollHeight, clientHeight }: Element): boolean {
  return Math.abs(scrollTop) + clientHeight >= scrollHeight - 1;
}

function seen(): Element[] {
  return [...document.querySelectorAll('[data-id]')].filter((row) => {
    const { bottom, top } = row.getBoundingClientRect();
    return bottom > 0 && top < innerHeight;
  });
}

function isThere(row: Element): boolean {
  return !!row.querySelector<HTMLImageElement>('img[src^=blob]')?.naturalWidth;
}
