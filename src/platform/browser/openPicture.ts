import { LARGEST_PICTURE, type OpenPicture, type PictureUse } from '../OpenPicture.ts';

declare global {
  interface Navigator {
    /** In gigabytes, roughly. Not every browser tells. */
    readonly deviceMemory?: number;
  }
}

const MEGAPIXEL = 2 ** 20;

/** Draws a picture with at most so many pixels. */
type DrawWithin = (picture: Blob, pixels: number) => Promise<Blob>;

export function openPicture(drawWithin: DrawWithin): OpenPicture {
  return async (file, use = 'shown') => {
    // Without a type the file is never taken for a drawing (SVG). A drawing of a thousand letters can hold up the page
    // for ever.
    const picture = file.type ? file.slice() : file;
    const address = URL.createObjectURL(picture);
    try {
      const pixels = await countPixels(address);
      const { most, largest } = limitsFor(use);
      if (pixels > largest) throw new Error('The picture is too large');
      if (pixels <= most) return address;
      const smaller = URL.createObjectURL(await drawWithin(picture, most));
      URL.revokeObjectURL(address);
      return smaller;
    } catch (error) {
      URL.revokeObjectURL(address);
      throw error;
    }
  };
}

/** In pixels, of four bytes each: `most` are shown, and pictures with more than `largest` are refused. */
function limitsFor(use: PictureUse): { most: number; largest: number } {
  if (use === 'shown') return { most: 5 * MEGAPIXEL, largest: LARGEST_PICTURE };
  if (use === 'drawn') return { most: LARGEST_PICTURE, largest: LARGEST_PICTURE };
  const gigabytes = Math.min(navigator.deviceMemory ?? 4, 8);
  // A sixty-fourth of the memory, and while the picture is drawn an eighth.
  return { most: gigabytes * 4 * MEGAPIXEL, largest: gigabytes * 32 * MEGAPIXEL };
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
