import type { Pictures } from '../files/Pictures.ts';

/** How the file of a picture begins that may be more than one: GIF, and what WebP and PNG have made of it. */
const MOVING = /^(GIF8|RIFF.{1,4}WEBPVP8X|.PNG.*acTL)/s;
/** In bytes. */
const BEGINNING = 64;

/**
 * A picture with as many pixels as it has on the screen when all of it can be seen. What an `<img>` has shown the
 * browser keeps for minutes, while a canvas goes with its slide. Nothing for a picture that moves.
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
