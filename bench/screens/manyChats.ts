import {
  ChatType,
  type MessageDBISAR,
  newMessage,
} from '../../src/chatcore/chat/messages/MessageDBISAR.ts';
import { ChatSessionModelISAR } from '../../src/vl_common/hub/ChatSessionModelISAR.ts';
import type { VLApp } from '../../src/vl_common/VLApp.ts';
import { longestTask, middleOf } from '../timing.ts';
import { openCore } from './openCore.ts';
import { painted, shown } from './painted.ts';
import type { Screen } from './Screen.ts';
import { storeChats } from './storeChats.ts';

const CHATS = 5000;
const BUSY_CHATS = 500;
const MESSAGES = 2000;
const ROUNDS = 5;

export const manyChats: Screen = {
  slowdown: 1,

  store: (core) => storeChats(core, CHATS),

  async measure(app) {
    await shown('li[aria-posinset]');
    const entering = await enterAgain(app);
    await app.client.hub.sessions?.sessionList();
    const messages = newMessages(app);
    const longest = await longestTask(() => receive(app, messages));
    return [
      `${CHATS} chats on the screen: ${entering.toFixed(0)} ms after the database is open`,
      `${MESSAGES} messages into ${BUSY_CHATS} of them: longest main-thread task ${longest.toFixed(0)} ms`,
    ];
  },
};

async function enterAgain({ client }: VLApp): Promise<number> {
  const { login, needs } = client;
  const { relay } = (await openCore(client)).circle;
  const { openStorage } = needs;
  let opened = 0;
  Object.assign(needs, {
    openStorage: async (...values: Parameters<typeof openStorage>) => {
      const storage = await openStorage(...values);
      opened = performance.now();
      return storage;
    },
  });
  const times: number[] = [];
  while (times.length < ROUNDS) {
    await login.logoutCircle();
    await painted();
    const entering = login.joinCircle(relay);
    await shown('li[aria-posinset]');
    times.push(performance.now() - opened);
    await entering;
  }
  return middleOf(times);
}

/** Receives messages. Fails when the list is then in another order than a new one would be. */
async function receive({ client }: VLApp, messages: MessageDBISAR[]): Promise<void> {
  const { hub, login } = client;
  for (const message of messages) hub.tell('didReceiveMessageCallback', message);
  await painted();
  await login.state.value.core?.circle.database.find(ChatSessionModelISAR, 'LIMIT 1'); // writes them first
  await painted();
  const rows = hub.sessions?.sessions.value ?? [];
  const isInOrder = ({ lastActivityTime }: ChatSessionModelISAR, i: number) =>
    lastActivityTime <= (rows[i - 1]?.lastActivityTime ?? Infinity);
  const news = rows.filter(({ content }) => content?.startsWith('News'));
  if (news.length !== BUSY_CHATS || !rows.every(isInOrder))
    throw new Error('The list is in disorder');
}

/** Returns messages from different times, not in their order. */
function newMessages({ client }: VLApp): MessageDBISAR[] {
  const rows = client.hub.sessions?.sessions.value ?? [];
  const busy = rows.filter((_, i) => i % (CHATS / BUSY_CHATS) === 0);
  const now = Math.floor(Date.now() / 1000);
  return Array.from({ length: MESSAGES }, (_, i) => {
    const { chatId = '', receiver = '' } = busy[(i * 7) % BUSY_CHATS] ?? {};
    return newMessage({
      messageId: crypto.randomUUID(),
      groupId: chatId,
      sender: receiver,
      decryptContent: `News ${i}`,
      createTime: now + ((i * 7) % 60),
      chatType: ChatType.privateGroup,
    });
  });
}
