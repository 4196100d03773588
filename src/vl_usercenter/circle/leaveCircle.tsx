import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import type { Circle } from '../../chatcore/circle/Circle.ts';
import { KnAlertDialog } from '../../vl_common/component/overlay/KnAlertDialog.tsx';
import { KnPicker } from '../../vl_common/component/overlay/KnPicker.tsx';
import { VLLoading } from '../../vl_common/component/overlay/VLLoading.ts';
import { explainFailure } from '../../vl_common/utils/explainFailure.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';

/** For the administrator of a hosted circle, and as long as nobody knows who that is. */
const deleting = {
  button: 'vl_usercenter.delete_circle',
  title: 'vl_usercenter.delete_circle_confirm_title',
  content: 'vl_usercenter.delete_circle_confirm_content',
};
/** For the members of a hosted circle. */
const leaving = {
  button: 'vl_usercenter.leave_circle',
  title: 'vl_usercenter.leave_circle_title',
  content: 'vl_usercenter.leave_circle_content',
};
/** For a circle whose relay keeps no list of members. */
const leavingRelay = { ...leaving, content: 'vl_usercenter.leave_relay_content' };

/** Asks the user, then leaves a circle, which ends with its administrator. Closes all pages once it is gone from here. */
export async function leaveCircle(
  app: VLApp,
  core: ChatCoreManager,
  { id }: Circle,
): Promise<void> {
  const { client, localized, navigator, overlays } = app;
  const { text } = localized;
  const ending = endingOf(core);
  const button = text(ending.button);
  if (!(await KnPicker.show(overlays, [{ label: button, value: true, isDestructive: true }])))
    return;
  const isSure = await KnAlertDialog.confirm(overlays, {
    title: text(ending.title),
    content: text(ending.content),
    confirmText: button,
    isDestructive: true,
  });
  if (!isSure) return;
  const removeHere = () =>
    VLLoading.during(overlays, async () => {
      // The others would go on writing for them in groups, and could not add them again later.
      await core.groups.leaveAll();
      return client.login.removeCircleFromDevice(id);
    });
  let isGone: boolean;
  try {
    isGone =
      ending === deleting
        ? await VLLoading.during(overlays, () => client.login.deleteCircle(id))
        : await removeHere();
  } catch (error) {
    if (ending !== deleting) throw error;
    if (!(await wantsToRemoveHere(app, error))) return;
    isGone = await removeHere();
  }
  if (!isGone) throw new Error('The circle is still on this device');
  await navigator.popToRoot();
}

/** Returns the texts for the way in which a circle ends for the user. */
function endingOf({ circle, tenant }: ChatCoreManager): typeof leaving {
  if (!circle.isHosted) return leavingRelay;
  return tenant.info.value && !tenant.isAdministrator ? leaving : deleting;
}

/** Tells why the circle could not be deleted, and offers to remove it from this device only. */
function wantsToRemoveHere({ localized, overlays }: VLApp, reason: unknown): Promise<boolean> {
  const { text } = localized;
  return KnAlertDialog.confirm(overlays, {
    title: text('vl_usercenter.remove_circle_here_title'),
    content: (
      <>
        <p>{explainFailure(reason, text)}</p>
        <p>{text('vl_usercenter.remove_circle_here_content')}</p>
      </>
    ),
    confirmText: text('vl_usercenter.remove_circle_here'),
    isDestructive: true,
  });
}
