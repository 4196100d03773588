import type { OpenPicture } from '../OpenPicture.ts';

declare global {
  interface Navigator {
    /** In gigabytes, roughly. Not every browser tells. */
    readonly deviceMemory?: number;
  }
}

const BYTES_PER_PIXEL = 4;

export const openPicture: OpenPicture = async (file) => {
  // Without a type the file is never taken for a drawing (SVG). A drawing of a thousand letters can hold up the page
  // for ever.
  const address = URL.createObjectURL(file.type ? file.slice() : file);
  try {
    const picture = new Image();
    const loaded = new Promise((resolve, reject) => {
      picture.onload = resolve;
      picture.onerror = () => reject(new Error('This is no picture'));
    });
    picture.src = address;
    await loaded;
    // The pixels are not there yet: browsers wait until the picture is drawn.
    const size = picture.naturalWidth * picture.naturalHeight * BYTES_PER_PIXEL;
    if (size > largestPicture()) throw new Error('The picture is too large');
    return address;
  } catch (error) {
    URL.revokeObjectURL(address);
    throw error;
  }
};

/** In bytes: an eighth of the memory, and never more than a gigabyte. A cheap phone still shows 50 megapixels. */
function largestPicture(): number {
  const { deviceMemory = 4 } = navigator;
  return Math.min(deviceMemory / 8, 1) * 2 ** 30;
}
