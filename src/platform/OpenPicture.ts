/**
 * Returns an address for an `<img>`, which holds the file in memory until it is revoked. Fails for what is no picture,
 * and for one that would take all memory: a few bytes can stand for a billion pixels.
 */
export type OpenPicture = (file: Blob) => Promise<string>;
