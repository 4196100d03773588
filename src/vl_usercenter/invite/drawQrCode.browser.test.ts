import { expect, test } from 'vitest';
import { readQrCode } from '../../platform/browser/readQrCode.ts';
import { drawQrCode } from './drawQrCode.ts';
import { qrColors } from './qrColors.ts';

const SHORT = `https://sovna.example/sovna/invite?code=welcome`;
const LONG = `https://sovna.example/sovna/invite?keypackage=CMP:${'aB3-'.repeat(150)}`;

/** What another phone sees: the code with the mark on it, small and in the user's colour. */
async function photograph(code: ReturnType<typeof drawQrCode>): Promise<Blob> {
  const whole = await createImageBitmap(await code.toPng());
  const size = 490;
  const canvas = new OffscreenCanvas(size, size);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('There is no canvas');
  context.drawImage(whole, 0, 0, size, size);
  context.fillStyle = '#a484ff';
  context.arc(size / 2, size / 2, (code.markShare * size) / 2, 0, 7);
  context.fill();
  return canvas.convertToBlob();
}

test.each(qrColors)('a code on %s can be read, also with the mark in its middle', async (color) => {
  for (const text of [SHORT, LONG]) {
    expect(await readQrCode(await photograph(drawQrCode(text, color)))).toBe(text);
  }
});
