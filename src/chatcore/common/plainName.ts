/** In characters. */
export const LONGEST_NAME = 100;
/** The joiners (200c and 200d) stay: Persian words and many emoji need them. */
const MARKS_OF_DIRECTION = /[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;
const CONTROL_CHARACTERS = /[\p{Cc}\u2028\u2029]+/gu;
/** Signs above and below one letter. No language has so many, and more would cover the lines around the name. */
const TOO_MANY_MARKS = /(\p{M}{8})\p{M}+/gu;
/** Only blanks of all kinds, and characters that change others and can't be seen alone. */
const INVISIBLE = /^[\s\p{Default_Ignorable_Code_Point}\p{Cf}\p{M}\u2800]*$/u;

/**
 * Returns a name as it can be shown: in one line, not too long, and without characters that change the order of the
 * words around it. Empty if nothing in it is visible.
 */
export function plainName(name: string): string {
  const plain = name
    .replace(MARKS_OF_DIRECTION, '')
    .replace(CONTROL_CHARACTERS, ' ')
    .replace(TOO_MANY_MARKS, '$1')
    .trim();
  if (INVISIBLE.test(plain)) return '';
  return plain.length > LONGEST_NAME ? [...plain].slice(0, LONGEST_NAME).join('') : plain;
}
