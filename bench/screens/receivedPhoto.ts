/*
 * Uploads one encrypted photo, then announces it again and again as a new message and times each
 * round until the browser reports the picture as painted. In turns with that, it fetches, decrypts
 * and decodes the same file by hand, so the result is a ratio and not a time. Both sides share
 * `photo` and `count`, and the chat has to be open before the first message comes.
 */
import { hexToBytes } from '@noble/hashes/utils.js';
import { ChatType, newMessage } from '../../src/chatcore/chat/messages/MessageDBISAR.ts';
import { ratio } from '../timing.ts';
import { drawPhoto } from './drawPhoto.ts';
import { openCore } from './openCore.ts';
import { painted, rest, shown } from './painted.ts';
import type { Screen } from './Screen.ts';
import { share } from './share.ts';
import { uploadLocked } from './uploadLocked.ts';

/** Measures the time from a friend's message to their sharp photo, beside the least that it takes. */
export const receivedPhoto: Screen = {
  slowdown: 1,
  store: share.store,

  async measure(app) {
    ((await shown('li button')) as HTMLElement).click();
    await shown('textarea');
    const core = await openCore(app.client);
    // `share.store` writes a single session, so the first one is taken for the chat that was just
    // opened.
    const groupId = app.client.hub.sessions?.sessions.value?.[0]?.chatId;
    const photo = await uploadLocked(app, core, await drawPhoto(2048, 1536));
    await rest();

    let count = 0;
    const receive = async () => {
      // The rising `count` gives each round a message id and an address of its own, so an earlier
      // picture does not match the selector below.
      const url = `${photo.url}?width=2048&height=1536&count=${++count}`;
      const message = newMessage({
        messageId: url,
        sender: 'friend',
        groupId,
        type: 'encryptedImage',
        decryptContent: url,
        decryptSecret: photo.decryptKey,
        decryptNonce: photo.decryptNonce,
        createTime: Math.floor(Date.now() / 1000),
        chatType: ChatType.privateGroup,
      });
      app.client.hub.tell('didReceiveMessageCallback', message);
      await drawn(`[data-id="${url}"] img[src^=blob]`);
    };
    const openBare = async () => {
      // `receive` has run just before and raised `count`, so this address is new as well and the
      // HTTP cache holds nothing for it.
      const locked = await (await fetch(`${photo.url}?bare=${count}`)).arrayBuffer();
      const name = 'AES-GCM';
      const bytes = Uint8Array.from(hexToBytes(photo.decryptKey));
      const key = await crypto.subtle.importKey('raw', bytes, name, false, ['decrypt']);
      const iv = Uint8Array.from(hexToBytes(photo.decryptNonce));
      const image = new Image();
      const file = new Blob([await crypto.subtle.decrypt({ name, iv }, key, locked)]);
      image.src = URL.createObjectURL(file);
      await image.decode();
      await painted();
    };
    const times = await ratio(receive, openBare);
    return [
      `a friend's photo: ${times.toFixed(2)} times as long as fetching, unlocking and decoding it`,
    ];
  },
};

/** Resolves when the photo is drawn. With `decode()` the browser would read it once more, at its full size. */
function drawn(selector: string): Promise<void> {
  return new Promise((resolve) => {
    // An entry of type `element` comes only for an element with `elementtiming`, so this observer
    // stays silent until the other one has marked the image.
    const paints = new PerformanceObserver(() => {
      paints.disconnect();
      resolve();
    });
    paints.observe({ type: 'element' });
    const changes = new MutationObserver(() => {
      const image = document.querySelector(selector);
      if (!image) return;
      // Mutation callbacks run before the browser paints again, so the mark is there in time for
      // the next paint.
      image.setAttribute('elementtiming', 'photo');
      changes.disconnect();
    });
    changes.observe(document.body, { childList: true, subtree: true });
  });
}
