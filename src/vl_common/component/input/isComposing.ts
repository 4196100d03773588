import type { KeyboardEvent } from 'react';

/** The key that ends a word in Japanese, say. Some browsers tell of it only after the word, and with this number. */
const PROCESSED = 229;

/** Whether the key only writes or accepts a word, and means nothing else. */
export function isComposing({ keyCode, nativeEvent }: KeyboardEvent): boolean {
  return nativeEvent.isComposing || keyCode === PROCESSED;
}
