import type { Circle } from '../../chatcore/circle/Circle.ts';
import { KnAlertAction } from '../../vl_common/component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../../vl_common/component/overlay/KnAlertDialog.tsx';
import { KnPicker } from '../../vl_common/component/overlay/KnPicker.tsx';
import { VLLoading } from '../../vl_common/component/overlay/VLLoading.ts';
import { explainFailure } from '../../vl_common/utils/explainFailure.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';

/** Asks the user, then deletes a circle. Closes all pages once it is gone. */
export async function deleteCircle(app: VLApp, { id }: Circle): Promise<void> {
  const { client, localized, navigator, overlays } = app;
  const { text } = localized;
  const deletion = { label: text('vl_usercenter.delete_circle'), value: true, isDestructive: true };
  if (!(await KnPicker.show(overlays, [deletion]))) return;
  const isSure = await KnAlertDialog.show(overlays, [KnAlertAction.cancel, deletion], {
    title: text('vl_usercenter.delete_circle_confirm_title'),
    content: text('vl_usercenter.delete_circle_confirm_content'),
  });
  if (!isSure) return;
  let isGone: boolean;
  try {
    isGone = await VLLoading.during(overlays, () => client.login.deleteCircle(id));
  } catch (error) {
    if (!(await wantsToRemoveHere(app, error))) return;
    isGone = await VLLoading.during(overlays, () => client.login.removeCircleFromDevice(id));
  }
  if (!isGone) throw new Error('The circle is still on this device');
  await navigator.popToRoot();
}

/** Tells why the circle could not be deleted, and offers to remove it from this device only. */
async function wantsToRemoveHere({ localized, overlays }: VLApp, reason: unknown) {
  const { text } = localized;
  const removal = {
    label: text('vl_usercenter.remove_circle_here'),
    value: true,
    isDestructive: true,
  };
  return KnAlertDialog.showWithWidget(
    overlays,
    <>
      <p>{explainFailure(reason, text)}</p>
      <p>{text('vl_usercenter.remove_circle_here_content')}</p>
    </>,
    [KnAlertAction.cancel, removal],
    { title: text('vl_usercenter.remove_circle_here_title') },
  );
}
