import { expect, test } from 'vitest';
import { drawWithin } from '../../vl_common/files/reducePicture.ts';
import type { PictureUse } from '../OpenPicture.ts';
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

/** A grey square of eight pixels that appears in so many steps. */
function jpeg(scans: number): Blob {
  const sizes = `ffdb004300${'01'.repeat(64)}ffc2000b080008000801011100`;
  const codes = ['00', '10'].map((table) => `ffc40014${table}01${'00'.repeat(16)}`).join('');
  const first = 'ffda00080101000000007fffda0008010100013f017f';
  const others = 'ffda0008010100013f107f'.repeat(scans - 2);
  const bytes = `ffd8${sizes}${codes}${first}${others}ffd9`.match(/../g) ?? [];
  return new Blob([Uint8Array.from(bytes, (byte) => Number.parseInt(byte, 16))]);
}

const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>';

async function photo(width: number, height: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext('2d')?.fillRect(0, 0, width, height);
  return canvas.convertToBlob({ type: 'image/jpeg' });
}

/** Returns how many million pixels are shown. */
async function open(file: Blob, use?: PictureUse): Promise<number> {
  const address = await openPicture(drawWithin)(file, use);
  const { width, height } = await createImageBitmap(await (await fetch(address)).blob());
  return Math.round((width * height) / 2 ** 20);
}

test.each([
  ['stands among others as sharp as a screen', 'shown', 2],
  ['is all there for those who open it', 'opened', 11],
  ['stays as it is when it is only checked', 'drawn', 11],
] as const)('a photo of twelve megapixels %s', async (_, use, shown) => {
  expect(await open(await photo(4000, 3000), use)).toBe(shown);
});

test('a photo may appear bit by bit', async () => {
  expect(await open(jpeg(20))).toBe(0);
});

test.each([
  ['a small file with a picture of 400 megapixels', gif(20_000, 20_000)],
  ['a picture that appears in hundreds of steps', jpeg(300)],
  [
    'a drawing, which could keep the page busy for ever',
    new Blob([drawing], { type: 'image/svg+xml' }),
  ],
  ['a text', new Blob(['Log in first'], { type: 'image/png' })],
])('%s is refused', async (_, file) => {
  for (const use of ['shown', 'opened', 'drawn'] as const)
    await expect(open(file, use)).rejects.toThrow(/picture/);
});
