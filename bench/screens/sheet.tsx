import { KnNewMessagePage } from '../../src/vl_chat/newChat/KnNewMessagePage.tsx';
import { frames, rest, shown } from './painted.ts';
import type { Screen } from './Screen.ts';
import { storeChats } from './storeChats.ts';

const CHATS = 500;
const ROUNDS = 20;
/** In milliseconds: a page comes in less. */
const COMING = 400;
/** In milliseconds: longer than one and a half frames. */
const LATE = 25;

/** Measures how smoothly a sheet rises over the chats, beside a page of the other look with the same content. */
export const sheet: Screen = {
  store: (core) => storeChats(core, CHATS),

  async measure({ navigator }) {
    await shown('li[aria-posinset]');

    async function lateFrames(look: string, type: 'slideToLeft' | 'present'): Promise<number> {
      document.documentElement.dataset.look = look;
      await rest();
      void navigator.pushPage(<KnNewMessagePage />, type);
      const end = performance.now() + COMING;
      const times = await frames(() => performance.now() < end);
      await rest();
      await navigator.pop();
      return times.filter((time) => time > LATE).length;
    }

    const late = { page: 0, sheet: 0 };
    for (let round = 0; round < ROUNDS; round++) {
      late.page += await lateFrames('material', 'slideToLeft');
      late.sheet += await lateFrames('ios', 'present');
    }
    return [
      `late frames while a page comes in over ${CHATS} chats: ${(late.page / ROUNDS).toFixed(1)}`,
      `late frames while a sheet does: ${(late.sheet / ROUNDS).toFixed(1)}`,
    ];
  },
};
