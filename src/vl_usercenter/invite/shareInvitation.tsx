import { nameOfError } from '../../platform/nameOfError.ts';
import { KnText } from '../../vl_common/component/KnText.tsx';
import type { KnAlertAction } from '../../vl_common/component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../../vl_common/component/overlay/KnAlertDialog.tsx';
import { saveFile } from '../../vl_common/media/saveFile.ts';
import { copyText } from '../../vl_common/page/copyText.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';
import { drawQrCode } from './drawQrCode.ts';
import styles from './invite.module.css';
import { paintQrCard } from './paintQrCard.ts';
import type { QrColor } from './qrColors.ts';

/** Shows a link to an invitation, to copy it or to hand it to another app. */
export async function showLink(app: VLApp, link: string): Promise<void> {
  const { text } = app.localized;
  const actions: KnAlertAction<'copy' | 'share' | false>[] = [
    { label: text('vl_common.cancel'), value: false },
    { label: text('vl_usercenter.copy_link'), value: 'copy' },
  ];
  if ('share' in navigator) actions.push({ label: text('vl_usercenter.share'), value: 'share' });
  const choice = await KnAlertDialog.showWithWidget(
    app.overlays,
    <>
      <p>{text('vl_usercenter.invite_link_description')}</p>
      {/* Screen readers would read all of it, and find the same below. */}
      <button
        type="button"
        aria-hidden
        tabIndex={-1}
        className={styles.link}
        onClick={() => copyText(app, link)}
      >
        <KnText.bodySmall maxLines={4}>{link}</KnText.bodySmall>
      </button>
    </>,
    actions,
  );
  if (choice === 'copy') await copyText(app, link);
  if (choice === 'share') await share({ text: link, title: text('vl_usercenter.invite_to_chat') });
}

/**
 * Hands the picture of a QR code to another app, with its link: nobody can scan what is on their own screen. Where the
 * system cannot do so, the picture is saved.
 */
export async function shareCode(
  { localized }: VLApp,
  link: string,
  color: QrColor,
  owner: string,
): Promise<void> {
  const png = await paintQrCard(drawQrCode(link, color), color, owner);
  const name = 'invitation.png';
  const files = [new File([png], name, { type: 'image/png' })];
  if (!navigator.canShare?.({ files })) return saveFile(png, name);
  await share({ files, text: link, title: localized.text('vl_usercenter.invite_to_chat') });
}

async function share(data: ShareData): Promise<void> {
  try {
    await navigator.share(data);
  } catch (error) {
    // People who close the system's dialog have changed their mind.
    if (nameOfError(error) !== 'AbortError') throw error;
  }
}
