import { CommonToast } from '../../vl_common/component/overlay/CommonToast.ts';
import { KnAlertAction } from '../../vl_common/component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../../vl_common/component/overlay/KnAlertDialog.tsx';
import type { VLApp } from '../../vl_common/VLApp.ts';
import styles from './ChatSendImagePrepareDialog.module.css';

/** Asks before a pasted picture is sent: people see what was in the clipboard. */
export const ChatSendImagePrepareDialog = {
  async show({ localized, overlays }: VLApp, picture: Blob): Promise<boolean> {
    const address = URL.createObjectURL(picture);
    try {
      await Object.assign(new Image(), { src: address }).decode();
      const send = { label: localized.text('vl_chat.send'), value: true };
      const shown = <img className={styles.picture} src={address} alt="" />;
      const actions = [KnAlertAction.cancel, send];
      return (await KnAlertDialog.showWithWidget(overlays, shown, actions)) ?? false;
    } catch {
      CommonToast.show(overlays, localized.text('vl_chat.get_image_from_clipboard_failed'));
      return false;
    } finally {
      URL.revokeObjectURL(address);
    }
  },
};
