/** In characters: more than two lines of the widest list have room for. */
const TWO_LINES = 200;
/** In characters: leaves room for the sentence around it. */
const LONGEST_NAME = 40;
/** In characters: leaves room for what they have written, in two lines of a narrow phone. */
const LONGEST_AUTHOR = 24;
/** In characters. Links to people are much longer than the names that are shown instead. */
const ENOUGH = 5000;

/** The beginning of what others have written. A screen reader reads all that is there, also what eyes don't see. */
export function shorten(text: string, longest = TWO_LINES): string {
  const characters = [...text.slice(0, 2 * longest + 2)]; // an emoji is up to two long
  return characters.length > longest ? `${characters.slice(0, longest).join('')}…` : text;
}

/** The beginning of a name that stands in a sentence. */
export function shortenName(name: string): string {
  return shorten(name, LONGEST_NAME);
}

/** The beginning of a name before what its owner has written. */
export function shortenAuthor(name: string): string {
  return shorten(name, LONGEST_AUTHOR);
}

/** Returns as much of a text as has to be looked through for people, if only its beginning is shown with their names. */
export function enoughOf(text: string): string {
  return text.slice(0, ENOUGH);
}
