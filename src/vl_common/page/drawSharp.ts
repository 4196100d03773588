import type { Pictures } from '../files/Pictures.ts';

/** The beginning of files that may hold a moving picture: GIF, WebP and PNG. */
const MOVING = /^(GIF8|RIFF.{1,4}WEBPVP8X|.PNG.*acTL)/s;
/** How many bytes of the file are compared with it. */
const BEGINNING = 64;

/**
 * Draws a picture on a canvas, with only as many pixels as the screen needs to show all of it. The browser keeps the
 * memory of an `<img>` for minutes, and that of a canvas only as long as its slide. Returns nothing if it moves.
 */
export async function drawSharp(
  { src, naturalWidth, naturalHeight }: HTMLImageElement,
  pictures: Pictures,
): Promise<HTMLCanvasElement | undefined> {
  const file = await (await fetch(src)).blob();
  if (MOVING.test(await file.slice(0, BEGINNING).text())) return undefined;
  const { innerWidth, innerHeight, devicePixelRatio } = window;
  const fit = Math.min(innerWidth / naturalWidth, innerHeight / naturalHeight);
  const bitmap = await pictures.draw(file, Math.min(1, fit * devicePixelRatio));
  const { width, height } = bitmap;
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  canvas.getContext('bitmaprenderer')?.transferFromImageBitmap(bitmap);
  return canvas;
}
