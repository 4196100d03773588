import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { isOfTwo } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import {
  type ChatSessionModelISAR,
  getOtherPubkey,
  isSelfChat,
} from '../../vl_common/hub/ChatSessionModelISAR.ts';

/** Returns the other one of two people, or nothing once a third person has joined them. */
export function otherUserIn(
  session: ChatSessionModelISAR,
  { account, groups }: ChatCoreManager,
): string | undefined {
  const { chatId, chatType, isSingleChat } = session;
  const group = groups.groups.get(chatId)?.value;
  const isGroup = group !== undefined && group.members.length > 0 && !group.isDirectMessage;
  const hasOther = isSingleChat || isOfTwo(chatType);
  if (isGroup || !hasOther || isSelfChat(session, account.currentPubKey)) return undefined;
  return getOtherPubkey(session, account.currentPubKey);
}
