import { expect, test, vi } from 'vitest';
import { reducePhoto } from './reducePhoto.ts';

const PLACE = 'taken at home';

async function draw(width: number, height: number, type: string): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext('2d')?.fillRect(0, 0, width / 2, height);
  return canvas.convertToBlob({ type });
}

/** As a phone writes it that was held upright: lying, with a note how to turn it, and where it was taken. */
async function takePhoto(width: number, height: number): Promise<Blob> {
  const jpeg = await draw(height, width, 'image/jpeg');
  const turnRight = [
    77, 77, 0, 42, 0, 0, 0, 8, 0, 1, 1, 18, 0, 3, 0, 0, 0, 1, 0, 6, 0, 0, 0, 0, 0, 0,
  ];
  const exif = new Blob(['Exif\0\0', Uint8Array.from(turnRight), PLACE]);
  return new Blob([
    jpeg.slice(0, 2),
    Uint8Array.of(255, 225, 0, exif.size + 2),
    exif,
    jpeg.slice(2),
  ]);
}

test.each([
  [300, 400, 300, 400],
  [3000, 4000, 1536, 2048],
])('a photo of %i × %i gets out upright, and without the place', async (width, height, ...size) => {
  const photo = await takePhoto(width, height);
  expect(await photo.text()).toContain(PLACE);
  const reduced = await reducePhoto(photo);
  expect([reduced.width, reduced.height]).toEqual(size);
  expect(reduced.file.type).toBe('image/jpeg');
  expect(await reduced.file.text()).not.toMatch(/Exif|home/);
  const picture = await createImageBitmap(reduced.file);
  expect([picture.width, picture.height]).toEqual(size);
});

test.each([
  ['image/png', { width: 1080, height: 6000 }],
  ['image/jpeg', { width: 752, height: 4180 }],
])('a long picture of a screen can be read when it is sent as %s', async (type, size) => {
  expect(await reducePhoto(await draw(1080, 6000, type))).toMatchObject({
    file: { type },
    ...size,
  });
});

test('what is transparent stays so, and what moves is not touched', async () => {
  const webp = await draw(3000, 300, 'image/webp');
  expect((await reducePhoto(webp)).file.type).toBe('image/webp');
  const png = await draw(30, 20, 'image/png');
  const plan = Uint8Array.of(0, 0, 0, 8, 97, 99, 84, 76, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0);
  const moving = new Blob([png.slice(0, 33), plan, png.slice(33)]);
  expect(await reducePhoto(moving)).toEqual({ file: moving, width: 30, height: 20 });
});

test('a text is no photo, whatever it is called', async () => {
  const text = new File(['Dear diary'], 'photo.jpg', { type: 'image/jpeg' });
  await expect(reducePhoto(text)).rejects.toThrow();
});

test('where the browser gives noise in the place of pictures, nobody gets a photo full of it', async () => {
  const photo = await draw(300, 400, 'image/jpeg');
  const reading = vi.spyOn(OffscreenCanvasRenderingContext2D.prototype, 'getImageData');
  reading.mockImplementation((_x, _y, width, height) => {
    const noise = crypto.getRandomValues(new Uint8ClampedArray(width * height * 4));
    return new ImageData(noise, width, height);
  });
  await expect(reducePhoto(photo)).rejects.toThrow('noise');
  reading.mockRestore();
  await reducePhoto(photo);
});
