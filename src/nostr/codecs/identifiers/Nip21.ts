/** Links: https://github.com/nostr-protocol/nips/blob/master/21.md */
const SCHEME = 'nostr:';

export const Nip21 = {
  /** The identifier in a link, or nothing when the text is no link. */
  decode(text: string): string | undefined {
    return text.startsWith(SCHEME) ? text.slice(SCHEME.length) : undefined;
  },
};
