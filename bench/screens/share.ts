/*
 * Stores one friend with a chat, then hands over a text seven times and times the way from "Send"
 * to a row that contains it. `store` has to run first, because `measure` waits for a chat in the
 * list. The screens for received photos and voices use the same `store`.
 */
import { Client } from '../../src/app/Client.ts';
import { put } from '../../src/chatcore/common/database/recordType.ts';
import {
  ChatSessionModelISAR,
  sessionOfGroup,
} from '../../src/vl_common/hub/ChatSessionModelISAR.ts';
import { middleOf } from '../timing.ts';
import { meetFriend } from './friend.ts';
import { painted, shown, tap } from './painted.ts';
import type { Screen } from './Screen.ts';

const ROUNDS = 7;

/** Another app hands over a text for the only chat. */
export const share: Screen = {
  async store(core, { client }) {
    if (!(client instanceof Client)) throw new Error('It has no call backs');
    const group = await meetFriend(client, core, 0);
    const row = sessionOfGroup(group, core.account.currentPubKey);
    await core.circle.database.write(put(ChatSessionModelISAR, row));
  },

  async measure({ modules, navigator }) {
    await shown('li button');
    const times: number[] = [];
    while (times.length < ROUNDS) {
      // The number makes each text different, so a bubble from an earlier round cannot end the
      // wait too soon.
      const text = `Shared ${times.length}`;
      void modules.module('vl_chat')?.ChatChooseSharePage?.({ text, photos: [], films: [] });
      await shown('[type=search]');
      await new Promise((resolve) => setTimeout(resolve, 400)); // until it stands still
      // The list of chats beneath has buttons that match too, so only the last `main`, the page on
      // top, is searched.
      const chat = [...document.querySelectorAll('main')].at(-1)?.querySelector('li button');
      if (chat instanceof HTMLElement) chat.click();
      const start = await tap('Send');
      const isThere = () =>
        [...document.querySelectorAll('[data-id]')].some((row) => row.textContent?.includes(text));
      while (!isThere()) await painted();
      times.push(performance.now() - start);
      // Each round starts from the root, so pages do not pile up and slow the later ones.
      await navigator.popToRoot();
    }
    return [`from "Send" to the bubble of a shared text: ${middleOf(times).toFixed(0)} ms`];
  },
};
