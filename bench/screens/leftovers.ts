import type { ChatCoreManager } from '../../src/chatcore/ChatCoreManager.ts';
import {
  ChatType,
  MessageDBISAR,
  newMessage,
} from '../../src/chatcore/chat/messages/MessageDBISAR.ts';
import { put } from '../../src/chatcore/common/database/recordType.ts';
import {
  ChatSessionModelISAR,
  sessionOfGroup,
} from '../../src/vl_common/hub/ChatSessionModelISAR.ts';
import type { VLApp } from '../../src/vl_common/VLApp.ts';
import { drawPhoto } from './drawPhoto.ts';
import { textOf } from './friend.ts';
import { makeFilm } from './makeFilm.ts';
import { painted, rest, shown, tap } from './painted.ts';
import { signIn } from './signIn.ts';
import { uploadLocked } from './uploadLocked.ts';
import { startServiceWorker } from './withoutServiceWorker.ts';

const PHOTOS = 50;
/** How many texts follow the photos and the film: an open chat shows only these. */
const TEXTS = 20;
/** In seconds, of a film and of a call. */
const WATCHING = 5;

interface Friend {
  encodedKeyPackage: string;
  pubkey: string;
}

const started = import('../../src/app/main.tsx');

/** Somebody with one chat. */
const phone = {
  /** Stores a chat with the friend, and returns its id for them. */
  async store(relay: string, { encodedKeyPackage, pubkey }: Friend): Promise<string> {
    const { app, launch } = await started;
    await launch;
    const core = await signIn(app, relay);
    const { account, circle, groups } = core;
    await groups.inviteLinks.handleOneTimeInviteLink(encodedKeyPackage, [], pubkey);
    const chat = { name: 'Friend', members: [pubkey], admins: [account.currentPubKey] };
    const group = await groups.createMLSGroup(chat, async () => undefined);
    if (!group) throw new Error('There is no key package');

    const contents = [...(await sendPictures(app, core)), ...Array.from({ length: TEXTS }, text)];
    const now = Math.floor(Date.now() / 1000);
    const messages = contents.map((content, i) =>
      newMessage({
        messageId: `${i}`.padStart(64, '0'),
        sender: pubkey,
        groupId: group.privateGroupId,
        createTime: now - (contents.length - i) * 60,
        read: true,
        chatType: ChatType.privateGroup,
        ...content,
      }),
    );
    const row = sessionOfGroup(group, account.currentPubKey);
    await circle.database.write(put(ChatSessionModelISAR, row), put(MessageDBISAR, ...messages));
    await circle.database.flush(); // the browser is closed at once
    return group.privateGroupId;
  },

  async openChat(): Promise<void> {
    ((await shown('li button')) as HTMLElement).click();
    await shown('[data-id]');
  },

  async lookAtPhotos(): Promise<void> {
    await tapPicture('[Photo]');
    await shown('.pswp__img:not(.pswp__img--placeholder)');
    for (let i = 1; i < PHOTOS; i++) {
      await rest();
      const turn = new KeyboardEvent('keydown', { key: 'ArrowLeft', bubbles: true });
      document.querySelector('.pswp')?.dispatchEvent(turn);
    }
    await rest();
    await leave('.pswp');
  },

  async watchFilm(): Promise<void> {
    await startServiceWorker(); // it hands the parts of films to the player
    await tapPicture('[Video]');
    await played();
    await leave('video');
  },

  async call(): Promise<void> {
    ((await shown('[aria-label="Video call"]')) as HTMLElement).click();
    await talked();
    await tap('Hang up');
    await gone('video');
  },
};

Object.assign(globalThis, { phone });

/** Returns the same pictures as a friend's app sends. */
async function sendPictures(app: VLApp, core: ChatCoreManager): Promise<object[]> {
  const contents: object[] = [];
  const send = async (type: string, file: Blob, size: string) => {
    const { url, decryptKey, decryptNonce } = await uploadLocked(app, core, file);
    const decryptContent = `${url}?${size}`;
    contents.push({ type, decryptContent, decryptSecret: decryptKey, decryptNonce });
  };
  while (contents.length < PHOTOS)
    await send('encryptedImage', await drawPhoto(2048, 1536), 'width=2048&height=1536');
  await send('encryptedVideo', await makeFilm(2 * WATCHING, 4e6), 'width=640&height=360');
  return contents;
}

function text(_: unknown, i: number): object {
  return { decryptContent: textOf(i) };
}

/** Opens the latest picture with this name, wherever it is in the conversation. */
async function tapPicture(name: string): Promise<void> {
  for (;;) {
    const rows = [...document.querySelectorAll('[data-id]')];
    const row = rows.findLast((row) => row.querySelector(`[aria-label="${name}"]`));
    (row ?? rows[0])?.scrollIntoView({ block: 'center' });
    await rest();
    const picture = row?.querySelector('img');
    if (picture?.complete) return picture.click();
  }
}

async function played(): Promise<void> {
  while (((await shown('video')) as HTMLVideoElement).currentTime < WATCHING) await painted();
}

/** The page of a call shows the user's own picture long before somebody answers, so only its clock counts. */
async function talked(): Promise<void> {
  const call = await shown('[role="dialog"][aria-label="Video call"]');
  for (;;) {
    const [, seconds = 0] = /00:(\d\d)/.exec(call.textContent ?? '') ?? [];
    if (Number(seconds) >= WATCHING) return;
    if (!call.isConnected) throw new Error('The call has ended too early');
    await painted();
  }
}

/** Goes back as with the phone's own button, and then to the newest messages. */
async function leave(selector: string): Promise<void> {
  history.back();
  await gone(selector);
  [...document.querySelectorAll('[data-id]')].at(-1)?.scrollIntoView();
}

async function gone(selector: string): Promise<void> {
  while (document.querySelector(selector)) await painted();
}
