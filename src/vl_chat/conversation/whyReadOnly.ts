import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import type { ChatSessionModelISAR } from '../../vl_common/hub/ChatSessionModelISAR.ts';
import { isReadOnly } from '../../vl_common/hub/chatKinds.ts';
import { keyOfSession } from './ChatTypeKey.ts';
import { otherUserIn } from './otherUserIn.ts';

export type ReadOnlyReason =
  'always' | 'meshIsMissing' | 'notMember' | 'notJoined' | 'isLeaving' | 'hasNewerChat' | 'blocked';

/** Returns why the user can't write in a chat at the moment, or nothing where they can. */
export function whyReadOnly(
  session: ChatSessionModelISAR,
  core: ChatCoreManager,
): ReadOnlyReason | undefined {
  const { account, circle, circleConfig, groups, mesh } = core;
  const key = keyOfSession(session);
  if (isReadOnly(session, core) || circleConfig.current.value.isKeptAfterLoss) return 'always';
  if (!circle.hasRelay && !mesh) return 'meshIsMissing';
  if (circle.hasRelay && 'groupId' in key) {
    const group = groups.groups.get(key.groupId)?.value;
    if (!group?.members.includes(account.currentPubKey)) return 'notMember';
    if (!groups.checkInMyGroupList(key.groupId)) return 'notJoined';
    if (group.isLeaving) return 'isLeaving';
    if (groups.chatsOfTwo.findNewer(group)) return 'hasNewerChat';
  }
  const other = otherUserIn(session, core);
  return other && account.blockList.inBlockList(other) ? 'blocked' : undefined;
}
