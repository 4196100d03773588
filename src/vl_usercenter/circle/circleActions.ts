import type { UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';
import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import type { Circle } from '../../chatcore/circle/Circle.ts';
import { CircleApi } from '../../chatcore/circle/hosted/CircleApi.ts';
import { LONGEST_NAME } from '../../chatcore/common/plainName.ts';
import { CommonToast } from '../../vl_common/component/overlay/CommonToast.ts';
import { KnAlertDialog } from '../../vl_common/component/overlay/KnAlertDialog.tsx';
import { KnDialog } from '../../vl_common/component/overlay/KnDialog.tsx';
import { KnPicker } from '../../vl_common/component/overlay/KnPicker.tsx';
import { VLLoading } from '../../vl_common/component/overlay/VLLoading.ts';
import { getUserShowName } from '../../vl_common/utils/getUserShowName.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';
import { InviteLinkManager } from '../invite/InviteLinkManager.ts';

/** Asks for a circle's new name. A hosted circle is renamed for all members. */
export async function renameCircle(app: VLApp, { id, name }: Circle): Promise<void> {
  const { client, localized, overlays } = app;
  await KnDialog.showInputDialog(overlays, {
    title: localized.text('vl_usercenter.edit_circle_name'),
    label: localized.text('vl_usercenter.circle_name'),
    initialValue: name,
    maxLength: LONGEST_NAME,
    confirmText: localized.text('vl_common.save'),
    async onConfirm(newName) {
      if (newName !== name) await client.login.updateCircleName(id, newName);
      return true;
    },
  });
}

/**
 * Asks the user, then removes a member from a hosted circle, and from the groups there that the user may change. They know
 * its invitation, so it gets a new one.
 */
export async function removeMember(
  { client, localized, overlays }: VLApp,
  core: ChatCoreManager,
  user: UserDBISAR,
): Promise<void> {
  const { circleMembers, groups, tenant } = core;
  const { text } = localized;
  const isSure = await KnAlertDialog.confirm(overlays, {
    title: text('vl_usercenter.remove_member_title'),
    content: text('vl_usercenter.remove_member_content', { name: getUserShowName(user) }),
    confirmText: text('vl_usercenter.remove'),
    isDestructive: true,
  });
  const circle = client.login.currentCircle;
  if (!isSure || !circle) return;
  try {
    await VLLoading.during(overlays, async () => {
      // This fails without the relay, before anybody is removed.
      await new InviteLinkManager(client, core).regenerateCircleInviteLink(circle);
      // The circle takes messages to groups from everybody. As long as they are in it, they learn that they are out.
      await groups.removeFromAll(user.pubKey);
      await circleMembers.removeMember(user.pubKey);
    });
  } finally {
    tenant.makeSure(); // also after a failure: perhaps only the answer was lost
  }
  CommonToast.show(overlays, text('vl_common.operation_success'));
}

/** Asks the user, then deletes all files that members have sent in a hosted circle. */
export async function deleteFiles(
  { client, localized, overlays }: VLApp,
  { circle }: ChatCoreManager,
  tenantId: string,
): Promise<void> {
  const { text } = localized;
  const button = text('vl_usercenter.clear_all_storage');
  if (!(await KnPicker.show(overlays, [{ label: button, value: true, isDestructive: true }])))
    return;
  const isSure = await KnAlertDialog.confirm(overlays, {
    title: text('vl_usercenter.clear_all_storage_title'),
    content: text('vl_usercenter.clear_all_storage_content'),
    confirmText: button,
    isDestructive: true,
  });
  if (!isSure) return;
  const api = new CircleApi(circle.signer, client.needs);
  await VLLoading.during(overlays, () => api.deleteTenantFiles(tenantId));
  CommonToast.show(overlays, text('vl_common.operation_success'));
}
