import QRCodeStyling from 'qr-code-styling';
import { isWhite, type QrColor } from './qrColors.ts';

/** Up to here a code stays coarse enough for a phone's camera although a seventh of it may be missing. */
const SHORT = 106;

export interface QrCode {
  element: HTMLElement;
  /** How much of its width the mark in its middle may cover. */
  markShare: number;
  toPng(): Promise<Blob>;
}

export function drawQrCode(data: string, color: QrColor): QrCode {
  const isShort = data.length <= SHORT;
  const dark = isWhite(color) ? '#000000' : color;
  const colorStops = [
    { offset: 0, color: darken(dark, 0.75) },
    { offset: 1, color: darken(dark, 0.55) },
  ];
  const gradient = { type: 'linear' as const, rotation: 0, colorStops };
  const code = new QRCodeStyling({
    type: 'svg',
    width: 1024,
    height: 1024,
    data,
    qrOptions: { mode: 'Byte', errorCorrectionLevel: isShort ? 'M' : 'L' },
    dotsOptions: { type: 'extra-rounded', gradient },
    cornersSquareOptions: { type: 'extra-rounded', gradient },
    cornersDotOptions: { type: 'dot', gradient },
    backgroundOptions: { color: '#ffffff' },
  });
  const element = document.createElement('div');
  code.append(element);
  element.querySelector('svg')?.setAttribute('viewBox', '0 0 1024 1024');
  return {
    element,
    markShare: isShort ? 0.22 : 0.13,
    async toPng() {
      const png = await code.getRawData('png');
      if (png instanceof Blob) return png;
      throw new Error('Failed to capture QR code');
    },
  };
}

/** Cameras need contrast. */
function darken(color: string, share: number): string {
  const parts = color.match(/[0-9a-f]{2}/g) ?? [];
  const mixed = parts.map((part) => Math.round(Number.parseInt(part, 16) * share));
  return `#${mixed.map((part) => part.toString(16).padStart(2, '0')).join('')}`;
}
