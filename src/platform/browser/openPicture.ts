import { LARGEST_PICTURE, type OpenPicture, type PictureUse } from '../OpenPicture.ts';
import { countScans } from './countScans.ts';

declare global {
  interface Navigator {
    /** In gigabytes, roughly. Not every browser tells. */
    readonly deviceMemory?: number;
  }
}

const MEGAPIXEL = 2 ** 20;
/** Of a JPEG. A thousand fit into some kilobytes, and the page would stand still for seconds. */
const MOST_SCANS = 100;

/** Draws a picture with at most so many pixels. */
type DrawWithin = (picture: Blob, pixels: number) => Promise<Blob>;

export function openPicture(drawWithin: DrawWithin): OpenPicture {
  return async (file, use = 'shown') => {
    // Without a type the file is never taken for a drawing (SVG). A drawing of a thousand letters can hold up the page
    // for ever.
    const picture = file.type ? file.slice() : file;
    if ((await countScans(picture)) > MOST_SCANS) throw new Error('The picture takes too long');
    const address = URL.createObjectURL(picture);
    try {
      const pixels = await countPixels(address);
      const { most, drawn, largest } = limitsFor(use);
      if (pixels > largest) throw new Error('The picture is too large');
      if (pixels <= most) return address;
      const smaller = URL.createObjectURL(await drawWithin(picture, drawn));
      URL.revokeObjectURL(address);
      return smaller;
    } catch (error) {
      URL.revokeObjectURL(address);
      throw error;
    }
  };
}

interface Limits {
  /** A picture with no more stays as it is. */
  most: number;
  /** What has more is drawn with so many. */
  drawn: number;
  /** With more than that it is refused. */
  largest: number;
}

/** In pixels, of four bytes each. */
function limitsFor(use: PictureUse): Limits {
  const largest = LARGEST_PICTURE;
  if (use === 'shown') return { most: 5 * MEGAPIXEL, drawn: 2 * MEGAPIXEL, largest };
  if (use === 'drawn') return { most: largest, drawn: largest, largest };
  const gigabytes = Math.min(navigator.deviceMemory ?? 4, 8);
  // A sixty-fourth of the memory, and while the picture is drawn an eighth.
  const most = gigabytes * 4 * MEGAPIXEL;
  return { most, drawn: most, largest: gigabytes * 32 * MEGAPIXEL };
}

/** Takes no memory: browsers wait with the pixels until a picture is drawn. */
async function countPixels(address: string): Promise<number> {
  const picture = new Image();
  const loaded = new Promise((resolve, reject) => {
    picture.onload = resolve;
    picture.onerror = () => reject(new Error('This is no picture'));
  });
  picture.src = address;
  await loaded;
  return picture.naturalWidth * picture.naturalHeight;
}
