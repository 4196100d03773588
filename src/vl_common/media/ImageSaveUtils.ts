import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { CommonToast } from '../component/overlay/CommonToast.ts';
import { VLLoading } from '../component/overlay/VLLoading.ts';
import type { PictureSource } from '../files/Pictures.ts';
import { explainFailure } from '../utils/explainFailure.ts';
import type { VLApp } from '../VLApp.ts';
import { nameOfPicture } from './nameOfPicture.ts';
import { saveFile } from './saveFile.ts';

export const ImageSaveUtils = {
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
  saveFile(picture, await nameOfPicture(picture));
}
