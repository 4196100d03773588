import type { Circle } from '../../chatcore/circle/Circle.ts';
import { CommonToast } from '../../vl_common/component/overlay/CommonToast.ts';
import { ScanUtils } from '../../vl_common/scheme/ScanUtils.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';
import { QRCodeDisplayPage } from './QRCodeDisplayPage.tsx';

/** Shows an invitation, or follows one that somebody else shows. */
export async function openQRCodePage(app: VLApp, circle?: Circle): Promise<void> {
  const scanned = await app.navigator.pushPage<string>(<QRCodeDisplayPage circle={circle} />);
  if (!scanned) return;
  const isUnderstood = await new ScanUtils(app).analysis(scanned);
  if (!isUnderstood)
    CommonToast.show(app.overlays, app.localized.text('vl_common.failed_to_process_invite_link'));
}
