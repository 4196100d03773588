import type { ChatCoreManager } from '../../src/chatcore/ChatCoreManager.ts';
import type { VLClient } from '../../src/vl_common/VLApp.ts';
import { painted } from './painted.ts';

/** The last chats are on the screen before their circle is open. */
export async function openCore({ login }: VLClient): Promise<ChatCoreManager> {
  for (;;) {
    const { core } = login.state.value;
    if (core) return core;
    await painted();
  }
}
