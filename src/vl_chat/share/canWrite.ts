import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { isOfTwo } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import {
  type ChatSessionModelISAR,
  getOtherPubkey,
} from '../../vl_common/hub/ChatSessionModelISAR.ts';
import { isReadOnly } from '../../vl_common/hub/chatKinds.ts';
import { keyOfSession } from '../manager/ChatTypeKey.ts';

/** Returns whether the chat has a field to write in when it is open. */
export function canWrite(session: ChatSessionModelISAR, core: ChatCoreManager): boolean {
  const { account, groups } = core;
  const { blockedList } = account.me;
  const key = keyOfSession(session);
  if (isReadOnly(session, core)) return false;
  const hasOther = session.isSingleChat || isOfTwo(session.chatType);
  if (hasOther && blockedList.includes(getOtherPubkey(session, account.currentPubKey)))
    return false;
  if (!core.circle.hasRelay) return core.mesh !== undefined;
  if ('receiver' in key) return true;
  const group = groups.groups.get(key.groupId)?.value;
  if (!group?.members.includes(account.currentPubKey)) return false;
  return groups.checkInMyGroupList(key.groupId) && !groups.chatsOfTwo.findNewer(group);
}
