import { CommonToast } from '../../vl_common/component/overlay/CommonToast.ts';
import { KnAlertDialog } from '../../vl_common/component/overlay/KnAlertDialog.tsx';
import type { VLApp } from '../../vl_common/VLApp.ts';
import styles from './ChatSendImagePrepareDialog.module.css';

/** Asks before a pasted picture is sent: people see what was in the clipboard. */
export const ChatSendImagePrepareDialog = {
  async show({ localized, overlays }: VLApp, picture: Blob): Promise<boolean> {
    const address = URL.createObjectURL(picture);
    try {
      await Object.assign(new Image(), { src: address }).decode();
      return await KnAlertDialog.confirm(overlays, {
        title: '',
        content: <img className={styles.picture} src={address} alt="" />,
        confirmText: localized.text('vl_chat.send'),
      });
    } catch {
      CommonToast.show(overlays, localized.text('vl_chat.get_image_from_clipboard_failed'));
      return false;
    } finally {
      URL.revokeObjectURL(address);
    }
  },
};
