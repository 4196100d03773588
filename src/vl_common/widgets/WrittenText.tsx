import { enoughOf, shorten } from '../utils/shorten.ts';
import { useNamedText } from './useNamedText.ts';

/** The beginning of what somebody has written, for one line. */
export function WrittenText({ text }: { text: string }) {
  return shorten(useNamedText(enoughOf(text)));
}
