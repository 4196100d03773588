import type { KeyboardEvent } from 'react';

/** The `keyCode` of a key that ends a word, as in Japanese, where the browser reports it only after the word. */
const PROCESSED = 229;

/** Returns whether the key only writes or accepts a word: then Enter must not send the text. */
export function isComposing({ keyCode, nativeEvent }: KeyboardEvent): boolean {
  return nativeEvent.isComposing || keyCode === PROCESSED;
}
