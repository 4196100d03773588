import type { Circle } from '../../chatcore/circle/Circle.ts';
import { CircleLoss } from '../../chatcore/circle/hosted/CircleLoss.ts';
import { KnAlertAction } from '../component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../component/overlay/KnAlertDialog.tsx';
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

/** Says why a circle is gone, after its pages have closed. */
export async function tellCircleLoss(
  { name }: Circle,
  reason: CircleLoss,
  { localized, navigator, overlays }: VLApp,
): Promise<void> {
  await navigator.popToRoot();
  const { title, content } = texts[reason];
  const options = { title: localized.text(title), content: localized.text(content, { name }) };
  await KnAlertDialog.show(overlays, [KnAlertAction.ok], options);
}
