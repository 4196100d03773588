import { isOfTwo, type MessageDBISAR } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import type { ChatPlace } from '../../chatcore/chat/messages/messageWindow.ts';
import { type ChatSessionModelISAR, chatIdOf } from '../../vl_common/hub/ChatSessionModelISAR.ts';

/** Names a conversation: `loadMessagesFromDB` finds its messages with it. */
export type ChatTypeKey = ChatPlace;

export function keyOfSession({
  chatType,
  chatId,
  groupId,
}: Pick<ChatSessionModelISAR, 'chatId' | 'chatType' | 'groupId'>): ChatTypeKey {
  return isOfTwo(chatType) ? { receiver: chatId } : { groupId: groupId || chatId };
}

export function isInChat(key: ChatTypeKey, message: MessageDBISAR, me: string): boolean {
  if ('groupId' in key) return message.groupId === key.groupId;
  return !message.groupId && chatIdOf(message, me) === key.receiver;
}
