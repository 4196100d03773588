import { outlineQrCode } from './outlineQrCode.ts';
import { isWhite, type QrColor } from './qrColors.ts';

/** In characters. Shorter codes have large squares for a phone's camera, also with more error correction. */
const SHORT = 106;
const SIZE = 1024;

export interface QrCode {
  element: Element;
  /** How much of the code's width the mark in its middle covers. */
  markShare: number;
}

export function drawQrCode(data: string, color: QrColor): QrCode {
  const isShort = data.length <= SHORT;
  const { size, path } = outlineQrCode(data, isShort ? 'M' : 'L');
  const dark = isWhite(color) ? '#000000' : color;
  const id = crypto.randomUUID();
  const svg = `
    <svg xmlns="http://www.w3.org/2000/svg" width="${SIZE}" height="${SIZE}" viewBox="0 0 ${size} ${size}">
      <linearGradient id="${id}">
        <stop offset="0" stop-color="${darken(dark, 0.75)}" />
        <stop offset="1" stop-color="${darken(dark, 0.55)}" />
      </linearGradient>
      <path fill="url(#${id})" fill-rule="evenodd" d="${path}" />
    </svg>`;
  return {
    element: new DOMParser().parseFromString(svg.trim(), 'image/svg+xml').documentElement,
    markShare: isShort ? 0.18 : 0.107,
  };
}

/** Cameras need contrast. */
function darken(color: string, share: number): string {
  const parts = color.match(/[0-9a-f]{2}/g) ?? [];
  const mixed = parts.map((part) => Math.round(Number.parseInt(part, 16) * share));
  return `#${mixed.map((part) => part.toString(16).padStart(2, '0')).join('')}`;
}
