import { ChatType } from '../../src/chatcore/chat/messages/MessageDBISAR.ts';
import { put } from '../../src/chatcore/common/database/recordType.ts';
import { generate64RandomHexChars } from '../../src/nostr/Keychain.ts';
import {
  ChatSessionModelISAR,
  getDefaultSession,
} from '../../src/vl_common/hub/ChatSessionModelISAR.ts';
import { shown } from './painted.ts';
import type { Screen } from './Screen.ts';

const CHATS = 200;

export const chatList: Screen = {
  async store({ account, circle }) {
    const rows = Array.from({ length: CHATS }, (_, i) => {
      const session = getDefaultSession(
        ChatType.private,
        generate64RandomHexChars(),
        account.currentPubKey,
      );
      const createTime = Date.now() - i * 60_000;
      return { ...session, content: `Message ${i}`, createTime, lastActivityTime: createTime };
    });
    await circle.database.write(put(ChatSessionModelISAR, ...rows));
  },

  async measure() {
    await shown('[role=listitem], li');
    return [`start of the app to ${CHATS} chats: ${performance.now().toFixed(0)} ms`];
  },
};
