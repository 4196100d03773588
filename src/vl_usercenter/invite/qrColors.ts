/** The colours that the card with the code can have. */
export const qrColors = [
  '#2196f3',
  '#ffffff',
  '#424242',
  '#a1887f',
  '#8b9a5b',
  '#ff9800',
  '#e91e63',
  '#ba68c8',
] as const;

export type QrColor = (typeof qrColors)[number];

export function isWhite(color: QrColor): boolean {
  return color === '#ffffff';
}

/** Returns the colour of the words on a card. Only one card is dark enough for white ones. */
export function inkOn(color: QrColor): string {
  return color === '#424242' ? '#ffffff' : '#000000';
}
