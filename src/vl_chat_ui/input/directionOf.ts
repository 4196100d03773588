/** Digits, marks and emoji have no direction of their own. */
const LEFT_TO_RIGHT =
  'A-Za-z\\u00aa\\u00b5\\u00ba\\u00c0-\\u00d6\\u00d8-\\u00f6\\u00f8-\\u02b8\\u0370-\\u0590\\u0900-\\u1fff\\u2c00-\\ud7ff\\uf900-\\ufb1c';
const RIGHT_TO_LEFT = '\\u05be-\\u08ff\\ufb1d-\\ufdff\\ufe70-\\ufefc';
const FIRST_LETTER = new RegExp(`[${LEFT_TO_RIGHT}]|([${RIGHT_TO_LEFT}])`);

/** Returns the direction of a text. The browser's own `dir="auto"` would read every paragraph again with each key. */
export function directionOf(text: string): 'ltr' | 'rtl' | undefined {
  const letter = FIRST_LETTER.exec(text);
  return letter ? (letter[1] ? 'rtl' : 'ltr') : undefined;
}
