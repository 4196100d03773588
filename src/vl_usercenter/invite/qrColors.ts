/** What the card with the code can look like. */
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

/** For the words on the card. Only one colour is dark enough for white ones. */
export function inkOn(color: QrColor): string {
  return color === '#424242' ? '#ffffff' : '#000000';
}
