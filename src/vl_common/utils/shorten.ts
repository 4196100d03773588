/** In characters: more than two lines of the widest list have room for. */
const TWO_LINES = 200;

/** The beginning of what others have written. A screen reader reads all that is there, also what eyes don't see. */
export function shorten(text: string, longest = TWO_LINES): string {
  const characters = [...text.slice(0, 2 * longest + 2)]; // an emoji is up to two long
  return characters.length > longest ? `${characters.slice(0, longest).join('')}…` : text;
}
