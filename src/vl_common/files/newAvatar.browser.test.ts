import { expect, test } from 'vitest';
import { newAvatar } from './newAvatar.ts';

const PLACE = 'Exif\0\0 taken at home';

/** As a phone's camera writes it: the picture, and before it what else the camera knows. */
async function takePhoto(width: number, height: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext('2d')?.fillRect(0, 0, width, height);
  const jpeg = await canvas.convertToBlob({ type: 'image/jpeg' });
  const marker = Uint8Array.of(0xff, 0xe1, 0, PLACE.length + 2);
  return new Blob([jpeg.slice(0, 2), marker, PLACE, jpeg.slice(2)], { type: jpeg.type });
}

test.each([
  [300, 400, 300, 400],
  [3000, 2048, 1500, 1024],
])('a photo of %i × %i gets to others without the place', async (width, height, ...size) => {
  const photo = await takePhoto(width, height);
  expect(await photo.text()).toContain(PLACE);
  const avatar = await newAvatar(photo);
  expect(await avatar.text()).not.toContain('Exif');
  const picture = await createImageBitmap(avatar);
  expect([picture.width, picture.height]).toEqual(size);
});
