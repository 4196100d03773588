import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { CommonToast } from '../component/overlay/CommonToast.ts';
import { VLLoading } from '../component/overlay/VLLoading.ts';
import type { PictureSource } from '../upload/Pictures.ts';
import { explainFailure } from '../utils/explainFailure.ts';
import type { VLApp } from '../VLApp.ts';
import { nameOfPicture } from './nameOfPicture.ts';

export const ImageSaveUtils = {
  /** A browser shows by itself what it saves, and nobody else hears whether it did. */
  async saveImageToGallery(
    { client, localized, overlays }: VLApp,
    core: ChatCoreManager,
    source: PictureSource,
  ): Promise<void> {
    try {
      await VLLoading.during(overlays, () => client.filesOf(core).pictures.open(source, download));
    } catch (error) {
      CommonToast.show(
        overlays,
        explainFailure(error, localized.text, 'vl_common.str_save_failed'),
      );
    }
  },
};

async function download(picture: Blob): Promise<void> {
  const link = document.createElement('a');
  link.download = await nameOfPicture(picture);
  link.href = URL.createObjectURL(picture);
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000); // the browser may ask for the place first
}
