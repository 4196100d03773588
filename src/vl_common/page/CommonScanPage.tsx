import { useCallback, useContext, useEffect, useRef } from 'react';
import { KnIcon } from '../component/KnIcon.tsx';
import { KnText } from '../component/KnText.tsx';
import { CommonToast } from '../component/overlay/CommonToast.ts';
import { KnAlertAction } from '../component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../component/overlay/KnAlertDialog.tsx';
import { ClosePageContext } from '../component/page/ClosePageContext.ts';
import { ImagePickerUtils } from '../media/ImagePickerUtils.ts';
import { Adapt } from '../utils/Adapt.ts';
import { explainFailure } from '../utils/explainFailure.ts';
import { useNotifier } from '../utils/useNotifier.ts';
import { useText } from '../utils/useText.ts';
import { useApp } from '../VLApp.ts';
import styles from './CommonScanPage.module.css';
import { useOneAtATime } from './useOneAtATime.ts';
import { watchCamera } from './watchCamera.ts';

/** Reads a QR code with the camera, or from a picture. The page around it closes with the first text. */
export function CommonScanPage() {
  const text = useText();
  const { client, overlays } = useApp();
  const closePage = useContext(ClosePageContext);
  const [, during] = useOneAtATime();
  const video = useRef<HTMLVideoElement>(null);
  const hasScanned = useRef(false);
  const isCallOn = useNotifier(client.mediaTurn.isCallOn);
  // What a worker offers is another function each time: as a dependency it would open the camera anew.
  const { threads } = client.host;

  const found = useCallback(
    (code: string) => {
      if (hasScanned.current) return;
      hasScanned.current = true;
      closePage?.(code);
    },
    [closePage],
  );

  useEffect(() => {
    // Many phones open only one camera.
    if (!video.current || isCallOn) return;
    const { readQrCode } = threads.runAlgorithmTask;
    const failed = (error: Error) => {
      const content = explainFailure(error, text);
      void KnAlertDialog.show(overlays, [KnAlertAction.ok], { title: '', content });
    };
    return watchCamera(video.current, readQrCode, found, failed);
  }, [threads, found, isCallOn, overlays, text]);

  const readPicture = () =>
    during(async () => {
      const picture = await ImagePickerUtils.pickImage();
      if (!picture) return;
      const code = await threads.runAlgorithmTask.readQrCode(picture).catch(console.error);
      if (code) found(code);
      else CommonToast.show(overlays, text('vl_common.str_invalid_qr_code'));
    });

  return (
    <div className={styles.page}>
      <video ref={video} className={styles.preview} muted playsInline />
      <div className={styles.window}>
        <span />
        <span />
        <span />
        <span />
      </div>
      <div className={styles.hint}>
        <KnText.bodyMedium textAlign="center">
          {text('vl_common.str_scan_contact_qr_hint')}
        </KnText.bodyMedium>
      </div>
      <button type="button" className={styles.album} onClick={readPicture}>
        <span className={styles.albumIcon}>
          <KnIcon icon="photo_library" size={Adapt.px(24)} color="currentColor" />
        </span>
        <KnText.labelSmall>{text('vl_common.str_album')}</KnText.labelSmall>
      </button>
    </div>
  );
}
