import type { ReducedPhoto } from '../../chatcore/common/thread/AlgorithmTasks.ts';
import { drawAnew } from './reducePicture.ts';

/** More than any phone shows, and a tenth of what its camera writes. */
const LONGER_SIDE = 2048;
/** In bytes. A PNG is mostly a picture of a screen, whose small letters must stay readable. */
const LARGEST_WHOLE_PNG = 5 * 2 ** 20;
/** In bytes. Larger files cannot be opened, and locking adds 16 bytes. */
const LARGEST_MOVING = 100 * 2 ** 20 - 16;
/** In bytes. So much of a file is read to find its format. */
const BEGINNING = 64 * 1024;
const WEBP_MOVES = 2;

type Format = 'png' | 'moving' | 'transparent' | 'other';

/** See `AlgorithmTasks`. */
export async function reducePhoto(photo: Blob): Promise<ReducedPhoto> {
  const format = await formatOf(photo);
  const whole = await createImageBitmap(photo); // turned as the camera was held
  const { width, height } = whole;
  if (format === 'moving' && photo.size <= LARGEST_MOVING) {
    whole.close();
    return { file: photo, width, height };
  }
  const isWhole = format === 'png' && photo.size <= LARGEST_WHOLE_PNG;
  const canvas = drawAnew(whole, isWhole ? 1 : Math.min(1, LONGER_SIDE / Math.max(width, height)));
  // JPEG is written six times faster than WebP, but makes black what is transparent.
  const smallType = format === 'other' ? 'image/jpeg' : 'image/webp';
  const type = isWhole ? 'image/png' : smallType;
  const file = await canvas.convertToBlob({ type, quality: 0.85 });
  return { file, width: canvas.width, height: canvas.height };
}

/** Finds the format by the content, not by the name. Drawn anew, pictures that move would stand still. */
async function formatOf(photo: Blob): Promise<Format> {
  const bytes = new Uint8Array(await photo.slice(0, BEGINNING).arrayBuffer());
  const text = new TextDecoder().decode(bytes);
  if (text.startsWith('GIF8')) return 'moving';
  if (text.startsWith('PNG', 1)) return /acTL(?=.*IDAT)/s.test(text) ? 'moving' : 'png';
  if (!text.startsWith('RIFF')) return 'other';
  const hasFrames = text.includes('VP8X') && ((bytes[20] ?? 0) & WEBP_MOVES) > 0;
  return hasFrames ? 'moving' : 'transparent';
}
