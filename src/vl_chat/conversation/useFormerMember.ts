import { mayChangeGroup } from '../../chatcore/chat/privateGroups/GroupRole.ts';
import { getUserShowName } from '../../vl_common/utils/getUserShowName.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import type { ChatGeneralHandler } from '../handler/ChatGeneralHandler.ts';

/**
 * Returns a line for a chat with somebody who was removed from a hosted circle: they can't read it any more. In a group
 * only its admins read it, since they can remove them there, too: a tap leads to the members.
 */
export function useFormerMember({ app, core, otherUser }: ChatGeneralHandler, groupId: string) {
  const text = useText();
  const { account, groups, tenant } = core;
  useNotifier(tenant.info);
  const group = useNotifier(groups.getPrivateGroupNotifier(groupId));
  const others = mayChangeGroup(groups.roleIn(group)) ? group.members : [];
  const gone = (otherUser ? [otherUser] : others).find((member) => tenant.isGone(member));
  if (!gone) return undefined;
  const userName = getUserShowName(account.getUserNotifier(gone).value);
  return {
    statusText: text('vl_chat.left_circle', { userName }),
    onStatusTap: otherUser
      ? undefined
      : () => void app.modules.module('vl_chat')?.GroupInfoPage({ groupId }),
  };
}
