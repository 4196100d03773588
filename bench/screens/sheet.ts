import { frames, rest, shown } from './painted.ts';
import type { Screen } from './Screen.ts';
import { storeChats } from './storeChats.ts';

const CHATS = 500;
const ROUNDS = 15;
/** In milliseconds: a page rises in less. */
const RISING = 400;
/** Longer than one and a half frames. */
const LATE = 25;

/** How smoothly a sheet rises, with the chats in view behind it, beside a page that covers them. */
export const sheet: Screen = {
  store: (core) => storeChats(core, CHATS),

  async measure({ navigator, modules }) {
    await shown('li[aria-posinset]');
    const late = { material: 0, ios: 0 };
    for (let round = 0; round <= ROUNDS; round++) {
      for (const look of ['material', 'ios'] as const) {
        document.documentElement.dataset.look = look;
        await rest();
        void modules.module('vl_chat')?.KnNewMessagePage();
        const end = performance.now() + RISING;
        const times = await frames(() => performance.now() < end);
        if (round) late[look] += times.filter((time) => time > LATE).length; // the first one loads the page
        await rest();
        await navigator.pop();
      }
    }
    const [page, risen] = [late.material, late.ios].map((count) => (count / ROUNDS).toFixed(1));
    return [
      `late frames while a page rises over ${CHATS} chats: ${page}`,
      `late frames while a sheet does: ${risen}`,
    ];
  },
};
