import { shorten } from '../utils/shorten.ts';
import { useNamedText } from './useNamedText.ts';

/** In characters. Links to people are much longer than the names that are shown instead. */
const ENOUGH = 5000;

/** The beginning of what somebody has written, for one line. */
export function WrittenText({ text }: { text: string }) {
  return shorten(useNamedText(text.slice(0, ENOUGH)));
}
