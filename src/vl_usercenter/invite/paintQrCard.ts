import type { QrCode } from './drawQrCode.ts';
import { inkOn, isWhite, type QrColor } from './qrColors.ts';

/** In pixels, as the page shows it on a good screen. */
const CARD = 930;
const BORDER = 90;
const CODE = 660;
const NAME = 114;

/** The card as a picture, for sending it to somebody. */
export async function paintQrCard(code: QrCode, color: QrColor, name: string): Promise<Blob> {
  const canvas = new OffscreenCanvas(CARD, name ? CARD + NAME - BORDER / 3 : CARD);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('Failed to capture QR code');
  const fill = (style: string, draw: () => void) => {
    context.beginPath();
    context.fillStyle = style;
    draw();
    context.fill();
  };
  const white = CARD - 2 * BORDER;
  fill(color, () => context.roundRect(0, 0, canvas.width, canvas.height, 90));
  fill('#fff', () => context.roundRect(BORDER, BORDER, white, white, 48));
  if (isWhite(color)) {
    context.strokeStyle = 'rgb(0 0 0 / 50%)';
    context.lineWidth = 6;
    context.stroke();
  }
  const [middle, mark] = [CARD / 2, code.markShare * CODE];
  const drawCentred = (image: HTMLImageElement, size: number) =>
    context.drawImage(image, middle - size / 2, middle - size / 2, size, size);
  const svg = new XMLSerializer().serializeToString(code.element);
  drawCentred(await load(`data:image/svg+xml,${encodeURIComponent(svg)}`), CODE);
  fill('#fff', () => context.arc(middle, middle, mark / 2, 0, 2 * Math.PI));
  drawCentred(await load('/app-icon.svg'), mark * 0.8);

  context.fillStyle = inkOn(color);
  context.font = '700 48px "Roboto Variable", sans-serif';
  context.textAlign = 'center';
  context.fillText(name, middle, CARD + 12, white);
  return canvas.convertToBlob();
}

async function load(address: string): Promise<HTMLImageElement> {
  const image = new Image();
  image.src = address;
  await image.decode();
  return image;
}
