import type { ChatCoreManager } from '../../src/chatcore/ChatCoreManager.ts';
import type { VLClient } from '../../src/vl_common/VLApp.ts';
import { painted } from './painted.ts';

/** Resolves when the circle is open: the last chats are on the screen before that. */
export async function openCore({ login }: VLClient): Promise<ChatCoreManager> {
  for (;;) {
    const { core } = login.state.value;
    if (core) return core;
    await painted();
  }
}
