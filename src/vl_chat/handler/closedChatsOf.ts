import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import type { ChatGeneralHandler } from './ChatGeneralHandler.ts';

const closedChats = new WeakMap<ChatCoreManager, Set<ChatGeneralHandler>>();

/** A circle's conversations without a page that still send something. Whoever opens one of them goes on with it. */
export function closedChatsOf(core: ChatCoreManager): Set<ChatGeneralHandler> {
  const chats = closedChats.get(core) ?? new Set();
  closedChats.set(core, chats);
  return chats;
}
