import { expect, test } from 'vitest';
import { openPicture } from './openPicture.ts';

/** The file says how large its picture is, and ends there. */
function gif(width: number, height: number): Blob {
  const size = new Uint8Array(new Uint16Array([width, height]).buffer);
  const screen = [1, 0, 1, 0, 0x80, 0, 0, 0, 0, 0, 255, 255, 255];
  const pixels = [0, 2, 2, 0x4c, 1, 0];
  return new Blob([
    'GIF89a',
    Uint8Array.of(...screen),
    ',\0\0\0\0',
    size,
    Uint8Array.of(...pixels),
    ';',
  ]);
}

const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>';

test.each([
  ['a photo of 12 megapixels', gif(4000, 3000), true],
  ['a photo of 50 megapixels', gif(8160, 6120), true],
  ['a small file with a picture of 400 megapixels', gif(20_000, 20_000), false],
  [
    'a drawing, which could keep the page busy for ever',
    new Blob([drawing], { type: 'image/svg+xml' }),
    false,
  ],
  ['a text', new Blob(['Log in first'], { type: 'image/png' }), false],
])('%s', async (_, file, isShown) => {
  const opened = openPicture(file).then(
    (address) => address.startsWith('blob:'),
    () => false,
  );
  expect(await opened).toBe(isShown);
});
