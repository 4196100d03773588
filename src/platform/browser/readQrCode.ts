import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader';
import wasmUrl from 'zxing-wasm/reader/zxing_reader.wasm?url';

prepareZXingModule({ overrides: { locateFile: () => wasmUrl } }); // or it would be fetched from elsewhere

/** In pixels: as many as photos have. To read more takes several times their memory, and a few bytes can stand for a billion. */
const MOST = 16 * 2 ** 20;

/** The first text in a picture of any size. */
export async function readQrCode(picture: Blob | ImageBitmap): Promise<string | undefined> {
  const bitmap = picture instanceof Blob ? await createImageBitmap(picture) : picture;
  const scale = Math.min(1, Math.sqrt(MOST / (bitmap.width * bitmap.height)));
  const width = Math.ceil(bitmap.width * scale);
  const height = Math.ceil(bitmap.height * scale);
  const context = new OffscreenCanvas(width, height).getContext('2d');
  if (!context) throw new Error('This picture cannot be read.');
  context.drawImage(bitmap, 0, 0, width, height);
  bitmap.close();
  const codes = await readBarcodes(context.getImageData(0, 0, width, height), {
    formats: ['QRCode'],
  });
  return codes.find(({ text }) => text)?.text;
}
