/** Each pixel is red, green, blue, and how little one sees through it. */
const ALPHA = 3;

/**
 * Returns what is on the canvas as a small file. Safari writes no WebP: it gives a PNG of megabytes without a word. There
 * it becomes a JPEG, unless something in it is transparent, which a JPEG would make black.
 */
export async function writeWebp(canvas: OffscreenCanvas, quality: number): Promise<Blob> {
  const type = 'image/webp';
  const file = await canvas.convertToBlob({ type, quality });
  if (file.type === type || isTransparent(canvas)) return file;
  return canvas.convertToBlob({ type: 'image/jpeg', quality });
}

function isTransparent(canvas: OffscreenCanvas): boolean {
  const { width, height } = canvas;
  const pixels = canvas.getContext('2d')?.getImageData(0, 0, width, height).data;
  return !!pixels?.some((value, i) => i % 4 === ALPHA && value < 255);
}
