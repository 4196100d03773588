import { expect, test } from 'vitest';
import { drawPicture, reducePicture } from './reducePicture.ts';

test.each([
  ['a strip that takes all memory once it is drawn', 80, 16_000, 0, [2, 320]],
  ['a small picture in a large file', 80, 60, 1_000_000, [80, 60]],
])('a list shows little of %s', async (_, width, height, more, size) => {
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext('2d')?.fillRect(0, 0, width, height);
  const picture = new Blob([await canvas.convertToBlob(), new Uint8Array(more)]);
  const reduced = await reducePicture(picture, 80);
  expect(reduced.size).toBeLessThan(10_000);
  const shown = await createImageBitmap(reduced);
  expect([shown.width, shown.height]).toEqual(size);
});

test('a screen gets no more of a picture than it can show', async () => {
  const canvas = new OffscreenCanvas(2000, 1000);
  canvas.getContext('2d')?.fillRect(0, 0, 2000, 1000);
  const { width, height } = await drawPicture(await canvas.convertToBlob(), 0.2);
  expect([width, height]).toEqual([400, 200]);
});
