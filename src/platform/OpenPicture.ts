/** In pixels. While a picture is drawn smaller, all of it is in memory: that is two hundred megabytes. */
export const LARGEST_PICTURE = 50 * 2 ** 20;

/**
 * What becomes of a picture:
 * - `shown`: it stands on the screen, with others. What has more pixels than a screen is drawn smaller.
 * - `opened`: somebody looks at it alone. It is as sharp as the device's memory allows.
 * - `drawn`: it is only checked, and can be drawn as small as it is needed.
 */
export type PictureUse = 'shown' | 'opened' | 'drawn';

/**
 * Returns an address for an `<img>`, which holds the file in memory until it is revoked. Fails for what is no picture, and
 * for one that would take all memory: a few bytes can stand for a billion pixels.
 */
export type OpenPicture = (file: Blob, use?: PictureUse) => Promise<string>;
