import { KnAlertAction } from '../component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../component/overlay/KnAlertDialog.tsx';
import type { VLApp } from '../VLApp.ts';

/** Logs the user out when their signer app is no longer on this phone: they could not send anything. */
export async function signerCheck({ client, localized, overlays }: VLApp): Promise<void> {
  if (!(await client.login.hasLostSigner())) return;
  await client.login.logoutAccount();
  await KnAlertDialog.show(overlays, [KnAlertAction.ok], {
    title: localized.text('vl_common.open_singer_app_error_title'),
    content: localized.text('vl_common.open_singer_app_error_content'),
  });
}
