import { writeWebp } from './writeWebp.ts';

/** How much longer than high, or the other way round, a small picture may be. */
const LONGEST = 4;
const BYTES_PER_PIXEL = 4;

interface Size {
  width: number;
  height: number;
}

/** See `AlgorithmTasks`. */
export async function reducePicture(picture: Blob, size: number): Promise<Blob> {
  const whole = await createImageBitmap(picture);
  // A picture that moves can be small to look at, and yet a very large file.
  const isSmall = scaleOf(whole, size) === 1 && picture.size <= size * size * BYTES_PER_PIXEL;
  if (!isSmall) return redrawPicture(whole, size);
  whole.close();
  return picture;
}

/** See `AlgorithmTasks`. */
export async function drawPicture(picture: Blob, scale: number): Promise<ImageBitmap> {
  return drawAnew(await createImageBitmap(picture), scale).transferToImageBitmap();
}

/** See `AlgorithmTasks`. */
export async function drawWithin(picture: Blob, pixels: number): Promise<Blob> {
  const whole = await createImageBitmap(picture);
  return writeWebp(drawAnew(whole, scaleWithin(whole, pixels)), 0.9);
}

export function redrawPicture(whole: ImageBitmap, size: number): Promise<Blob> {
  return writeWebp(drawAnew(whole, scaleOf(whole, size)), 0.9);
}

/** Draws only what can be seen: files of photos also tell where and when they were taken. */
export function drawAnew(whole: ImageBitmap, scale: number): OffscreenCanvas {
  const scaled = (side: number) => Math.max(1, Math.round(side * scale));
  const canvas = new OffscreenCanvas(scaled(whole.width), scaled(whole.height));
  const context = canvas.getContext('2d');
  if (context) context.imageSmoothingQuality = 'high';
  context?.drawImage(whole, 0, 0, canvas.width, canvas.height);
  whole.close();
  return canvas;
}

/** Returns the scale at which a picture has at most so many pixels. A long one stays as wide as it can be. */
export function scaleWithin({ width, height }: Size, pixels: number): number {
  return Math.min(1, Math.sqrt(pixels / (width * height)));
}

function scaleOf({ width, height }: Size, size: number): number {
  const [shorter, longer] = [Math.min(width, height), Math.max(width, height)];
  return Math.min(1, size / shorter, (size * LONGEST) / longer);
}
