import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { CommonToast } from '../component/overlay/CommonToast.ts';
import type { PictureSource } from '../files/Pictures.ts';
import type { VLApp } from '../VLApp.ts';

/** Copies a picture to the clipboard, and says so. */
export async function copyPicture(
  { client, localized, overlays }: VLApp,
  core: ChatCoreManager,
  source: PictureSource,
): Promise<void> {
  // Browsers allow copying only right after the tap. The picture itself may come later, since they take a promise.
  const png = client.filesOf(core).pictures.open(source, toPng);
  await navigator.clipboard.write([new ClipboardItem({ 'image/png': png })]);
  CommonToast.show(overlays, localized.text('vl_common.copied_to_clipboard'));
}

/** PNG is the one format that every browser can copy. */
async function toPng(picture: Blob): Promise<Blob> {
  const bitmap = await createImageBitmap(picture);
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height);
  canvas.getContext('bitmaprenderer')?.transferFromImageBitmap(bitmap);
  return canvas.convertToBlob();
}
