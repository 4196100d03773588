import { textParts } from '../../vl_chat_ui/message/textParts.ts';

/** The first address in a text that says by itself that it is one: "fish.and.chips" is none. */
export function linkIn(text: string): string | undefined {
  const link = textParts(text).find(({ kind, text }) => kind === 'link' && isAddress(text));
  return link?.text;
}

export function isNothingButLink(text: string): boolean {
  return linkIn(text) === text.trim();
}

function isAddress(text: string): boolean {
  return /^https?:\/\//i.test(text);
}
