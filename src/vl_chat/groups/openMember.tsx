import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { mayChangeGroup } from '../../chatcore/chat/privateGroups/GroupRole.ts';
import { CommonToast } from '../../vl_common/component/overlay/CommonToast.ts';
import { KnAlertDialog } from '../../vl_common/component/overlay/KnAlertDialog.tsx';
import { KnPicker } from '../../vl_common/component/overlay/KnPicker.tsx';
import { sendChange } from '../../vl_common/page/sendChange.ts';
import { explainFailure } from '../../vl_common/utils/explainFailure.ts';
import { getUserShowName } from '../../vl_common/utils/getUserShowName.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';
import { ContactUserInfoPage } from '../contacts/ContactUserInfoPage.tsx';

/** Shows who a member of a group is. Admins can also choose to remove them. */
export async function openMember(
  app: VLApp,
  core: ChatCoreManager,
  groupId: string,
  pubkey: string,
): Promise<void> {
  const { localized, navigator, overlays } = app;
  const { account, groups } = core;
  const role = groups.roleIn(groups.getPrivateGroupNotifier(groupId).value);
  const mayRemove = mayChangeGroup(role) && pubkey !== account.currentPubKey;
  const actions = [
    { label: localized.text('vl_chat.view_profile'), value: 'view' },
    { label: localized.text('vl_chat.remove_from_group'), value: 'remove', isDestructive: true },
  ];
  const name = getUserShowName(account.getUserNotifier(pubkey).value);
  const action = mayRemove ? await KnPicker.show(overlays, actions, name) : 'view';
  if (action === 'view') void navigator.pushPage(<ContactUserInfoPage pubkey={pubkey} />);
  if (action === 'remove') await removeMember(app, core, groupId, pubkey);
}

async function removeMember(
  app: VLApp,
  { account, groups }: ChatCoreManager,
  groupId: string,
  pubkey: string,
): Promise<void> {
  const { localized, overlays } = app;
  const { text } = localized;
  const name = getUserShowName(account.getUserNotifier(pubkey).value);
  const title = text('vl_chat.remove_member_title');
  const isSure = await KnAlertDialog.confirm(overlays, {
    title,
    content: text('vl_chat.remove_from_group_content', { userName: name }),
    confirmText: title,
    isDestructive: true,
  });
  if (!isSure) return;
  try {
    const removing = () => groups.removeMembersFromPrivateGroup(groupId, [pubkey]);
    if (await sendChange(app, removing))
      CommonToast.show(overlays, text('vl_chat.remove_member_success_tips'));
  } catch (error) {
    CommonToast.show(overlays, explainFailure(error, text, 'vl_chat.remove_member_fail_tips'));
  }
}
