import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js';
import { base64url } from '@scure/base';
import { withoutSlash } from '../../chatcore/circle/relayUrls.ts';
import { isRelayUrl } from '../../chatcore/common/network/isRelayUrl.ts';

/** What somebody sends to a friend: into a circle, or into a chat with them. */
export type InviteLink = { relay: string } & (
  | { type: 'circle'; code: string }
  | { type: 'oneTime'; keypackage: string; pubkey: string }
  | { type: 'permanent'; eventid: string }
);

/** Where the links that are made here lead. The built app has a page there. */
export const INVITE_PATH = '/sovna/invite';
const paths = [INVITE_PATH, '/s/invite', '/vesk/invite'];
const SHORT = 'CMP:';

/** `origin` is where the app's links lead. */
export const InviteLink = {
  write(origin: string, { relay, type, ...values }: InviteLink): string {
    const texts: Record<string, string> = { ...values, relay };
    if (texts.keypackage) texts.keypackage = shorten(texts.keypackage);
    const query = Object.entries(texts).map(([key, value]) =>
      key === 'keypackage' ? `${key}=${value}` : `${key}=${encodeURIComponent(value)}`,
    );
    return `${origin}${INVITE_PATH}?${query.join('&')}`;
  },

  /** Whether the text looks like an invitation. It may still be damaged. */
  isOne(text: string, origin: string): boolean {
    return urlOf(text, origin) !== undefined;
  },

  /** Returns the invitation among the words of a message that people have copied whole, or else the text as it is. */
  findIn(text: string, origin: string): string {
    const words = text.split(/\s+/).map((word) => word.replace(/[.,!?)]+$/, ''));
    return words.find((word) => InviteLink.isOne(word, origin)) ?? text;
  },

  /** Returns nothing when the link lacks the relay, or what it invites to. */
  read(text: string, origin: string): InviteLink | undefined {
    const query = urlOf(text, origin)?.searchParams;
    const relay = withoutSlash(query?.get('relay') ?? '');
    if (!query || !isRelayUrl(relay)) return undefined;
    const value = (name: string) => query.get(name) ?? '';
    if (value('code')) return { type: 'circle', code: value('code'), relay };
    if (value('keypackage') && value('pubkey')) {
      const keypackage = lengthen(value('keypackage'));
      return { type: 'oneTime', keypackage, pubkey: value('pubkey').toLowerCase(), relay };
    }
    return value('eventid')
      ? { type: 'permanent', eventid: value('eventid').toLowerCase(), relay }
      : undefined;
  },
};

function urlOf(text: string, origin: string): URL | undefined {
  const link = text.trim().replace(/^sovna:\/\/(?=invite\b)/i, `${origin}/sovna/`);
  if (!URL.canParse(link)) return undefined;
  const url = new URL(link);
  const isOurs = [origin, origin.replace('://', '://www.')].includes(url.origin);
  return isOurs && paths.includes(withoutSlash(url.pathname)) ? url : undefined;
}

/** Makes the link shorter, which makes its QR code easier to scan. */
function shorten(hex: string): string {
  try {
    const short = base64url.encode(hexToBytes(hex));
    return short.length < hex.length ? SHORT + short : hex;
  } catch {
    return hex;
  }
}

function lengthen(text: string): string {
  if (!text.startsWith(SHORT)) return text;
  try {
    return bytesToHex(base64url.decode(text.slice(SHORT.length)));
  } catch {
    return text;
  }
}
