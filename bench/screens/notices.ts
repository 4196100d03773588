import { ChatType, newMessage } from '../../src/chatcore/chat/messages/MessageDBISAR.ts';
import { longTask } from './longTask.ts';
import { openCore } from './openCore.ts';
import type { Screen } from './Screen.ts';
import { storeChats } from './storeChats.ts';

const CHATS = 20;
const MESSAGES = 500;
const RISING = 2000;

/** Many messages come while somebody does something else. */
export const notices: Screen = {
  store: (core) => storeChats(core, CHATS),

  async measure({ client }) {
    await openCore(client);
    await new Promise((resolve) => setTimeout(resolve, RISING)); // the app has more to start than its list
    const times = countNotices();
    Object.defineProperty(document, 'visibilityState', { value: 'hidden' });
    const rows = client.hub.sessions?.sessions.value ?? [];
    const now = Math.floor(Date.now() / 1000);
    let last = 0;
    const longest = await longTask(async () => {
      for (let i = 0; i < MESSAGES; i++) {
        const { chatId = '', receiver = '' } = rows[i % CHATS] ?? {};
        const message = newMessage({
          messageId: crypto.randomUUID(),
          groupId: chatId,
          sender: receiver,
          decryptContent: `News ${i}`,
          createTime: now + i,
          chatType: ChatType.privateGroup,
        });
        client.hub.tell('didReceiveMessageCallback', message);
      }
      last = performance.now();
      await new Promise((resolve) => setTimeout(resolve, 3000));
    });
    if (times.length !== CHATS) throw new Error(`There are ${times.length} notices`);
    const late = (times.at(-1) ?? 0) - last;
    return [
      `${MESSAGES} messages in ${CHATS} chats while hidden: the last notice after ${late.toFixed(0)} ms, longest main-thread task ${longest}`,
    ];
  },
};

/** Collects the times at which notices are shown, in a browser whose user has allowed them. */
function countNotices(): number[] {
  const times: number[] = [];
  globalThis.Notification = class extends EventTarget {
    static readonly permission = 'granted';
    constructor() {
      super();
      times.push(performance.now());
    }
  } as unknown as typeof Notification;
  return times;
}
