import { expect, onTestFinished, test, vi } from 'vitest';
import { readQrCode } from '../../platform/browser/readQrCode.ts';
import { drawQrCode } from './drawQrCode.ts';
import { paintQrCard } from './paintQrCard.ts';
import { type QrColor, qrColors } from './qrColors.ts';

const SHORT = `https://sovna.example/sovna/invite?code=welcome`;
const LONG = `https://sovna.example/sovna/invite?keypackage=CMP:${'aB3-'.repeat(150)}`;

/** What another phone sees of a shared card: small, and with the mark on the code. */
async function photograph(text: string, color: QrColor): Promise<Blob> {
  const card = await createImageBitmap(await paintQrCard(drawQrCode(text, color), color, 'Ann'));
  const canvas = new OffscreenCanvas(640, 720);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('There is no canvas');
  context.drawImage(card, 0, 0, 640, (640 / card.width) * card.height);
  return canvas.convertToBlob();
}

test.each(qrColors)('a card in %s can be read', async (color) => {
  for (const text of [SHORT, LONG]) {
    expect(await readQrCode(await photograph(text, color))).toBe(text);
  }
});

test('a card in a picture larger than any photo is read with the memory that a photo takes', async () => {
  const reading = vi.spyOn(OffscreenCanvasRenderingContext2D.prototype, 'getImageData');
  onTestFinished(() => reading.mockRestore());
  const card = await photograph(SHORT, qrColors[0]);
  const large = await createImageBitmap(card, { resizeWidth: 5000, resizeHeight: 5600 });
  expect(await readQrCode(large)).toBe(SHORT);
  const [, , width = 0, height = 0] = reading.mock.lastCall ?? [];
  expect(width * height).toBeLessThan(17 * 2 ** 20);
});
