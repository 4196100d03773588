import { chatList } from './chatList.ts';
import { shown } from './painted.ts';
import type { Screen } from './Screen.ts';

/** Opens a chat, to measure the memory that it takes. */
export const openChat: Screen = {
  hasMemory: true,
  store: chatList.store,

  async measure() {
    ((await shown('li button')) as HTMLElement).click();
    await shown('[data-id]');
    return [];
  },
};
