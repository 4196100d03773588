import { Dialog } from '@base-ui/react/dialog';
import { type RefObject, useEffect, useRef, useState } from 'react';
import { KnIcon } from '../component/KnIcon.tsx';
import { KnProgressIndicator } from '../component/KnProgressIndicator.tsx';
import { CommonToast } from '../component/overlay/CommonToast.ts';
import { KnPicker } from '../component/overlay/KnPicker.tsx';
import { useModal } from '../component/overlay/OverlaysView.tsx';
import { VLLoading } from '../component/overlay/VLLoading.ts';
import { ImageSaveUtils } from '../media/ImageSaveUtils.ts';
import { useStatusBarColor } from '../navigator/useStatusBarColor.ts';
import { ScanUtils } from '../scheme/ScanUtils.ts';
import { Adapt } from '../utils/Adapt.ts';
import { useLongPress } from '../utils/useLongPress.ts';
import { useNotifier } from '../utils/useNotifier.ts';
import { useText } from '../utils/useText.ts';
import { useApp, useCore } from '../VLApp.ts';
import type { Gallery } from './CommonImageGallery.tsx';
import styles from './ImageGallery.module.css';
import { openViewer, type Viewer } from './openViewer.ts';

interface ImageGalleryProps extends Gallery {
  close: () => void;
}

/** See `CommonImageGallery`. The page is dark in both themes: beside white a photo would look dull. */
export function ImageGallery(props: ImageGalleryProps) {
  const text = useText();
  const modal = useModal();
  const viewer = useRef<Viewer>(undefined);
  const popup = useRef<HTMLDivElement>(null);
  const banner = useNotifier(useApp().navigator.banner);
  useStatusBarColor('#000');
  return (
    <Dialog.Root {...modal} disablePointerDismissal>
      <Dialog.Portal>
        <Dialog.Popup
          ref={popup}
          // The first button saves the photo, and Enter would do so at once.
          initialFocus={popup}
          finalFocus={false}
          aria-label={text('vl_common.message_type_image')}
          className={styles.gallery}
          onKeyDown={({ key }) => {
            if (key === 'ArrowLeft') viewer.current?.turn('older');
            if (key === 'ArrowRight') viewer.current?.turn('newer');
          }}
          data-dark
        >
          {banner && <div className={styles.banner}>{banner}</div>}
          <Slides {...props} isOpen={modal.open} viewer={viewer} />
        </Dialog.Popup>
      </Dialog.Portal>
    </Dialog.Root>
  );
}

interface SlidesProps extends ImageGalleryProps {
  isOpen: boolean;
  viewer: RefObject<Viewer | undefined>;
}

function Slides({ isOpen, viewer, close, ...gallery }: SlidesProps) {
  const text = useText();
  const app = useApp();
  const core = useCore();
  const { client, overlays } = app;
  const place = useRef<HTMLDivElement>(null);
  const [isLoading, setLoading] = useState(false);
  const press = useLongPress(() => void showBottomMenu());

  useEffect(() => {
    // While the app is developed React draws everything twice, and there would be two viewers.
    const frame = requestAnimationFrame(() => {
      if (!place.current) return;
      const { pictures } = client.filesOf(core);
      const texts = {
        photo: text('vl_common.message_type_image'),
        failed: text('vl_common.download_fail'),
        gone: text('vl_chat.image_not_found'),
        close: text('vl_common.close'),
        newer: text('vl_common.newer_photo'),
        older: text('vl_common.older_photo'),
      };
      viewer.current = openViewer(place.current, gallery, {
        pictures,
        texts,
        onLoading: setLoading,
        onClose: close,
      });
    });
    const leaveHub = client.hub.addObserver({
      didMessageDeleteCallBack: (deleted) =>
        viewer.current?.forget(new Set(deleted.map(({ messageId }) => messageId))),
    });
    return () => {
      cancelAnimationFrame(frame);
      leaveHub();
      viewer.current?.end();
    };
  }, []);

  useEffect(() => {
    if (!isOpen) viewer.current?.close();
  }, [isOpen]);

  async function showBottomMenu() {
    viewer.current?.letGo();
    const action = await KnPicker.show(overlays, [
      { label: text('vl_common.scan_qr_code'), value: identifyQRCode },
      { label: text('vl_common.str_save_image'), value: save },
    ]);
    await action?.();
  }

  async function save() {
    const image = viewer.current?.image();
    if (image) await ImageSaveUtils.saveImageToGallery(app, core, image);
  }

  async function identifyQRCode() {
    const image = viewer.current?.image();
    if (!image) return;
    const { readQrCode } = client.host.threads.runAlgorithmTask;
    const reading = () =>
      client.filesOf(core).pictures.open(image, (picture) => readQrCode(picture));
    const code = await VLLoading.during(overlays, reading).catch(console.error);
    if (code) close();
    const isUnderstood = code && (await new ScanUtils(app).analysis(code));
    if (!isUnderstood) CommonToast.show(overlays, text('vl_common.str_invalid_qr_code'));
  }

  return (
    <>
      <div ref={place} className={styles.slides} {...press} />
      {isLoading && (
        <div className={styles.loading}>
          <KnProgressIndicator.circular />
        </div>
      )}
      <button
        type="button"
        className={styles.download}
        aria-label={text('vl_common.str_save_image')}
        onClick={() => void save()}
      >
        <KnIcon icon="icon_download" size={Adapt.px(24)} color="currentColor" />
      </button>
    </>
  );
}
