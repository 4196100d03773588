import { shown } from './painted.ts';
import type { Screen } from './Screen.ts';
import { storeChats } from './storeChats.ts';

const CHATS = 200;

export const chatList: Screen = {
  store: (core) => storeChats(core, CHATS),

  async measure() {
    await shown('li[aria-posinset]');
    return [`start of the app to ${CHATS} chats: ${performance.now().toFixed(0)} ms`];
  },
};
