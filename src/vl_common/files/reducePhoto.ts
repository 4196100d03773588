import type { ReducedPhoto } from '../../chatcore/common/thread/AlgorithmTasks.ts';
import { Failure } from '../../platform/Failure.ts';
import { LARGEST_PICTURE } from '../../platform/OpenPicture.ts';
import { LARGEST_FILES } from './largestFiles.ts';
import { drawAnew, scaleWithin } from './reducePicture.ts';
import { writeWebp } from './writeWebp.ts';

/** In pixels: 2048 × 1536. More than any phone shows, and a tenth of what its camera writes. */
const ENOUGH = 3 * 2 ** 20;
/** In bytes. A PNG is mostly a picture of a screen, whose small letters must stay readable. */
const LARGEST_WHOLE_PNG = 5 * 2 ** 20;
/** In bytes. */
const LARGEST_MOVING = LARGEST_FILES.photo - 16;
const QUALITY = 0.85;
/** In bytes. So much of a file is read to find its format. */
const BEGINNING = 64 * 1024;
const WEBP_MOVES = 2;
/** Of 255. Some browsers change colours by less, which nobody sees. */
const VISIBLE = 8;

type Format = 'png' | 'moving' | 'transparent' | 'other';

/** See `AlgorithmTasks`. */
export async function reducePhoto(photo: Blob): Promise<ReducedPhoto> {
  if (areAltered())
    throw new Failure('AlteredPicturesError', 'The browser gives noise in the place of pictures');
  const format = await formatOf(photo);
  const whole = await createImageBitmap(photo); // turned as the camera was held
  const { width, height } = whole;
  if (format === 'moving' && photo.size <= LARGEST_MOVING) {
    whole.close();
    return { file: photo, width, height };
  }
  const isWhole = format === 'png' && photo.size <= LARGEST_WHOLE_PNG;
  const canvas = drawAnew(whole, scaleWithin(whole, isWhole ? LARGEST_PICTURE : ENOUGH));
  const size = { width: canvas.width, height: canvas.height };
  if (isWhole) return { file: await canvas.convertToBlob(), ...size };
  // JPEG is written six times faster than WebP, but makes black what is transparent.
  const isOpaque = format === 'other';
  const file = isOpaque
    ? await canvas.convertToBlob({ type: 'image/jpeg', quality: QUALITY })
    : await writeWebp(canvas, QUALITY);
  return { file, ...size };
}

/** Some browsers hide from pages what they draw, since its details tell devices apart: friends would get stripes. */
function areAltered(): boolean {
  const context = new OffscreenCanvas(4, 4).getContext('2d');
  context?.fillRect(0, 0, 4, 4);
  const black = [0, 0, 0, 255];
  const pixels = context?.getImageData(0, 0, 4, 4).data ?? [];
  return pixels.some((value, i) => Math.abs(value - (black[i % 4] ?? 0)) > VISIBLE);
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
