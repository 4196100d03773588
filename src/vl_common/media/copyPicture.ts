import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { CommonToast } from '../component/overlay/CommonToast.ts';
import type { PictureSource } from '../files/Pictures.ts';
import type { VLApp } from '../VLApp.ts';

/** Puts a picture where people can paste it from, and says so. */
export async function copyPicture(
  { client, localized, overlays }: VLApp,
  core: ChatCoreManager,
  source: PictureSource,
): Promise<void> {
  // Browsers allow it only at once after the tap, and let the picture itself come later.
  const png = client.filesOf(core).pictures.open(source, toPng);
  await navigator.clipboard.write([new ClipboardItem({ 'image/png': png })]);
  CommonToast.show(overlays, localized.text('vl_common.copied_to_clipboard'));
}

/** The one kind that every browser can paste. */
async function toPng(picture: Blob): Promise<Blob> {
  const bitmap = await createImageBitmap(picture);
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height);
  canvas.getContext('bitmaprenderer')?.transferFromImageBitmap(bitmap);
  return canvas.convertToBlob();
}
