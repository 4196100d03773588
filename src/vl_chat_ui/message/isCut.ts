export const MAX_LENGTH = 4000;

/** Whether the bubble shows only the beginning of the text: a tap opens the whole. */
export function isCut(text: string): boolean {
  return text.trim().length > MAX_LENGTH;
}
