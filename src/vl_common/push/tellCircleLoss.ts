import type { Circle } from '../../chatcore/circle/Circle.ts';
import { CircleLoss } from '../../chatcore/circle/hosted/CircleLoss.ts';
import { CommonToast } from '../component/overlay/CommonToast.ts';
import { KnAlertAction } from '../component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../component/overlay/KnAlertDialog.tsx';
import { VLLoading } from '../component/overlay/VLLoading.ts';
import type { VLApp } from '../VLApp.ts';

const texts = {
  [CircleLoss.deleted]: {
    title: 'vl_common.circle_deleted_title',
    content: 'vl_common.circle_deleted_message',
  },
  [CircleLoss.removed]: {
    title: 'vl_common.circle_removed_title',
    content: 'vl_common.circle_removed_message',
  },
};

/** Says why a circle is lost, and deletes its chats if the user wants that. Otherwise they are not asked again. */
export async function tellCircleLoss(
  { id, name }: Circle,
  reason: CircleLoss,
  { client, localized, navigator, overlays }: VLApp,
): Promise<void> {
  const { text } = localized;
  const config = client.login.state.value.core?.circleConfig;
  if (!config || config.current.value.isKeptAfterLoss) return;
  const { title, content } = texts[reason];
  const keeping = { ...KnAlertAction.ok, value: false };
  const deletion = { label: text('vl_common.delete_chats'), value: true, isDestructive: true };
  const options = { title: text(title), content: text(content, { name }) };
  const isUnwanted = await KnAlertDialog.show(overlays, [keeping, deletion], options);
  if (!isUnwanted) return config.saveConfig({ isKeptAfterLoss: true });
  await navigator.popToRoot();
  const deleting = () => client.login.removeCircleFromDevice(id);
  const isGone = await VLLoading.during(overlays, deleting).catch(console.error);
  if (!isGone) CommonToast.show(overlays, text('vl_common.something_failed'));
}
