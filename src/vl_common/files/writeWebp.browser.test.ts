import { expect, test, vi } from 'vitest';
import { writeWebp } from './writeWebp.ts';

function draw(height: number): OffscreenCanvas {
  const canvas = new OffscreenCanvas(40, 40);
  canvas.getContext('2d')?.fillRect(0, 0, 40, height);
  return canvas;
}

test.each([
  ['a photo', 40, 'image/jpeg'],
  ['what is transparent', 39, 'image/png'],
])('where the browser writes no WebP, %s has another type', async (_, height, type) => {
  expect((await writeWebp(draw(height), 0.9)).type).toBe('image/webp');
  const { convertToBlob } = OffscreenCanvas.prototype;
  const convert = vi.spyOn(OffscreenCanvas.prototype, 'convertToBlob');
  convert.mockImplementation(function (this: OffscreenCanvas, options) {
    return convertToBlob.call(this, options?.type === 'image/webp' ? {} : options);
  });
  expect((await writeWebp(draw(height), 0.9)).type).toBe(type);
  convert.mockRestore();
});
