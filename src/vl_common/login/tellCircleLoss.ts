import type { Circle } from '../../chatcore/circle/Circle.ts';
import { CircleLoss } from '../../chatcore/circle/Tenant.ts';
import type { Localized } from '../../vl_localizable/Localized.ts';
import { KnAlertAction } from '../component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../component/overlay/KnAlertDialog.tsx';
import type { Overlays } from '../component/overlay/Overlays.ts';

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

/** Says why a circle is gone. */
export async function tellCircleLoss(
  { name }: Circle,
  reason: CircleLoss,
  overlays: Overlays,
  { text }: Localized,
): Promise<void> {
  const { title, content } = texts[reason];
  const options = { title: text(title), content: text(content, { name }) };
  await KnAlertDialog.show(overlays, [KnAlertAction.ok], options);
}
