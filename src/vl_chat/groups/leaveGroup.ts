import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { GroupRole } from '../../chatcore/chat/privateGroups/GroupRole.ts';
import { CommonToast } from '../../vl_common/component/overlay/CommonToast.ts';
import { KnAlertDialog } from '../../vl_common/component/overlay/KnAlertDialog.tsx';
import { VLLoading } from '../../vl_common/component/overlay/VLLoading.ts';
import { ChatSessionUtils } from '../../vl_common/hub/ChatSessionUtils.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';

const leaving = {
  button: 'vl_chat.str_leave_group',
  title: 'vl_chat.leave_group_confirm_title',
  content: 'vl_chat.leave_group_confirm_content',
  toast: 'vl_chat.leave_group_success_toast',
};
const deleting = {
  button: 'vl_chat.delete_and_leave_item',
  title: 'vl_chat.delete_group_confirm_title',
  content: 'vl_chat.delete_group_confirm_content',
  toast: 'vl_chat.disband_group_toast',
};
const deletingHere = {
  ...deleting,
  button: 'vl_chat.delete',
  content: 'vl_chat.delete_group_here_content',
};

/** Returns the texts for the way in which the user can leave a group. */
export function endingOf(role: GroupRole): typeof leaving {
  if (role === GroupRole.outsider) return deletingHere;
  return role === GroupRole.lastAdmin ? deleting : leaving;
}

/** Asks the user, then leaves a group. Closes all pages once that is done. */
export async function leaveGroup(
  app: VLApp,
  { groups }: ChatCoreManager,
  groupId: string,
): Promise<void> {
  const { localized, navigator, overlays } = app;
  const { text } = localized;
  const role = groups.roleIn(groups.getPrivateGroupNotifier(groupId).value);
  const { button, title, content, toast } = endingOf(role);
  const isSure = await KnAlertDialog.confirm(overlays, {
    title: text(title),
    content: text(content),
    confirmText: text(button),
    isDestructive: true,
  });
  if (!isSure) return;
  await VLLoading.during(overlays, () => ChatSessionUtils.leaveGroup(groupId, app));
  CommonToast.show(overlays, text(toast));
  await navigator.popToRoot();
}
