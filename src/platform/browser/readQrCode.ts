import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader';
import wasmUrl from 'zxing-wasm/reader/zxing_reader.wasm?url';

prepareZXingModule({ overrides: { locateFile: () => wasmUrl } }); // or it would be fetched from elsewhere

/** The first text in a picture of any size. */
export async function readQrCode(picture: Blob | ImageBitmap): Promise<string | undefined> {
  const bitmap = picture instanceof Blob ? await createImageBitmap(picture) : picture;
  const { width, height } = bitmap;
  const context = new OffscreenCanvas(width, height).getContext('2d');
  if (!context) throw new Error('This picture cannot be read.');
  context.drawImage(bitmap, 0, 0);
  bitmap.close();
  const codes = await readBarcodes(context.getImageData(0, 0, width, height), {
    formats: ['QRCode'],
  });
  return codes.find(({ text }) => text)?.text;
}
