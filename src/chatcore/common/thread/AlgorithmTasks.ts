import type { FilmFacts, ReadPart } from '../../../platform/FilmFacts.ts';

export interface ReducedPhoto {
  file: Blob;
  width: number;
  height: number;
}

/** What computes for long, and would hold up all else in its thread. Plain data goes in and out. */
export interface AlgorithmTasks {
  /** For storing a private key. Slow on purpose, so that passwords are hard to guess. */
  encryptPrivateKey(privateKey: string, password: string): Promise<string>;
  /** Returns a wrong key for a wrong password. */
  decryptPrivateKey(encrypted: string, password: string): Promise<string>;
  /** For a file that leaves the device. Without a nonce it is all zeros. */
  encryptFile(file: Blob, key: string, nonce?: string): Promise<Blob>;
  /** Fails when the key is wrong, or the file is not whole. */
  decryptFile(file: Blob, key: string, nonce?: string): Promise<Blob>;
  sha256Hex(file: Blob): Promise<string>;
  /** The picture's shorter side gets `size` pixels, fewer when it is very long. What is small anyway stays as it is. */
  reducePicture(picture: Blob, size: number): Promise<Blob>;
  /** Draws a picture anew with so many pixels at most. One that moves stands still then. */
  drawWithin(picture: Blob, pixels: number): Promise<Blob>;
  /** Draws a picture for a `<canvas>`, with so many pixels for each of its own. */
  drawPicture(picture: Blob, scale: number): Promise<ImageBitmap>;
  /** Makes a photo ready to send: smaller, the right way up, and without the place where it was taken. */
  reducePhoto(photo: Blob): Promise<ReducedPhoto>;
  /** Fails when it is no film. */
  lookAtFilm(film: Blob): Promise<FilmFacts>;
  /** Looks at a film that lies on a server, and loads only some parts of it. */
  lookAtParts(size: number, read: ReadPart): Promise<FilmFacts>;
  /** Makes a film smaller that is too large for others. Tells how far it is, from 0 to 1. */
  reduceFilm(film: Blob, onProgress: (share: number) => void): Promise<Blob>;
  /** Returns the text of the first code in a picture, if there is one. */
  readQrCode(picture: Blob | ImageBitmap): Promise<string | undefined>;
}
