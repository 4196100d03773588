import { expect, test } from 'vitest';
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
