import { outlineQrCode } from './outlineQrCode.ts';
import { isWhite, type QrColor } from './qrColors.ts';

/** Up to here a code stays coarse enough for a phone's camera although a seventh of it may be missing. */
const SHORT = 106;
/** Cameras want so many light modules around the code. */
const MARGIN = 4;
const PICTURE = 1024;

export interface QrCode {
  element: Element;
  /** How much of its width the mark in its middle may cover. */
  markShare: number;
  /** With a light margin. */
  toPng(): Promise<Blob>;
}

export function drawQrCode(data: string, color: QrColor): QrCode {
  const isShort = data.length <= SHORT;
  const { size, path } = outlineQrCode(data, isShort ? 'M' : 'L');
  const dark = isWhite(color) ? '#000000' : color;
  const id = crypto.randomUUID();
  const draw = (margin: number) => `
    <svg xmlns="http://www.w3.org/2000/svg" width="${PICTURE}" height="${PICTURE}"
      viewBox="${-margin} ${-margin} ${size + 2 * margin} ${size + 2 * margin}">
      <linearGradient id="${id}">
        <stop offset="0" stop-color="${darken(dark, 0.75)}" />
        <stop offset="1" stop-color="${darken(dark, 0.55)}" />
      </linearGradient>
      <path fill="url(#${id})" fill-rule="evenodd" d="${path}" />
    </svg>`;
  return {
    element: new DOMParser().parseFromString(draw(0).trim(), 'image/svg+xml').documentElement,
    markShare: isShort ? 0.22 : 0.13,
    toPng: () => paint(draw(MARGIN)),
  };
}

async function paint(svg: string): Promise<Blob> {
  const image = new Image();
  image.src = `data:image/svg+xml,${encodeURIComponent(svg)}`;
  await image.decode();
  const canvas = new OffscreenCanvas(PICTURE, PICTURE);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('Failed to capture QR code');
  context.fillStyle = '#fff';
  context.fillRect(0, 0, PICTURE, PICTURE);
  context.drawImage(image, 0, 0, PICTURE, PICTURE);
  return canvas.convertToBlob();
}

/** Cameras need contrast. */
function darken(color: string, share: number): string {
  const parts = color.match(/[0-9a-f]{2}/g) ?? [];
  const mixed = parts.map((part) => Math.round(Number.parseInt(part, 16) * share));
  return `#${mixed.map((part) => part.toString(16).padStart(2, '0')).join('')}`;
}
