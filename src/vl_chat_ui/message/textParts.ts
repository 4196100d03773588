export type TextPart =
  | { readonly kind: 'plain'; readonly text: string }
  | { readonly kind: 'code'; readonly text: string }
  | { readonly kind: 'link'; readonly text: string; readonly url: string };

/**
 * Names and paths are written in these scripts. Any other letter ends a link, as in Chinese, Japanese and Thai.
 * Ranges, since an expression made of Unicode's properties takes a phone a tenth of a second to prepare.
 */
const LETTERS = [
  '\\w\\u00c0-\\u00d6\\u00d8-\\u00f6\\u00f8-\\u024f\\u1e00-\\u1eff', // Latin
  '\\u0300-\\u036f', // accents
  '\\u0370-\\u0373\\u0376-\\u037d\\u0386\\u0388-\\u03ff\\u1f00-\\u1fff', // Greek
  '\\u0400-\\u052f', // Cyrillic
  '\\u0591-\\u05bd\\u05bf-\\u05f2', // Hebrew
  '\\u0610-\\u061a\\u0620-\\u0669\\u066e-\\u06d3\\u06d5-\\u06ff\\u0750-\\u077f', // Arabic
].join('');

const LETTER = `[${LETTERS}]`;
const LABEL = `${LETTER}+(?:-+${LETTER}+)*`;
const HOST = `${LABEL}(?:\\.${LABEL})+`;
const MAIL = `(?=${LETTER})(?<!${LETTER}[.+-]*)${LETTER}+(?:[.+-]+${LETTER}+)*@${HOST}`;
const NOSTR = '[Nn]ostr:(?:npub|note|nprofile|nevent|nrelay|naddr)[a-zA-Z\\d]{8,}(?!\\S)';
const IN_PATH = `${LETTERS}/@=%&~+#$^-`;
const IN_PATH_BUT_NOT_LAST = ".,:;!?*'\\u200c";
const PATH = `(?:[${IN_PATH_BUT_NOT_LAST}]*[${IN_PATH}]|\\([${IN_PATH_BUT_NOT_LAST}${IN_PATH}]*\\))*`;
const SCHEME = '[Hh][Tt][Tt][Pp][Ss]?://';
const WEB = `(?:${SCHEME}|(?=${LETTER})(?<!${LETTER}-*))${HOST}(?::\\d+)?(?:[/?#]${PATH})?`;
/** Links that the app cannot open. */
const OTHER = `(?<![a-zA-Z])[a-zA-Z]+://${PATH}`;

/** Each alternative begins only where a word does, so a text is walked once, however long its words are. */
const LINK = new RegExp(`(?<mail>${MAIL})|(?<nostr>${NOSTR})|(?<web>${WEB})|${OTHER}`, 'g');

/** A text could be nothing but a thousand links, and a chat with some of them would take seconds to open. */
const MOST_PARTS = 100;

/**
 * Cuts a text into plain parts, links that can be tapped, and code between fences of three backticks. What follows the first
 * hundred parts is plain.
 */
export function textParts(text: string): TextPart[] {
  const parts = allParts(text);
  const rest = parts.splice(MOST_PARTS).map((part) => part.text);
  return rest.length ? [...parts, { kind: 'plain', text: rest.join('') }] : parts;
}

function allParts(text: string): TextPart[] {
  const parts: TextPart[] = [];
  const opening = /(?<!\S)```/g;
  const closing = /```(?!\S)/g;
  let end = 0;
  while (true) {
    opening.lastIndex = end;
    const start = opening.exec(text)?.index;
    if (start === undefined) break;
    closing.lastIndex = start + 4;
    const close = closing.exec(text)?.index;
    if (close === undefined) break;
    // Code has lines of its own: the white space around it would add empty ones.
    parts.push(...linkParts(text.slice(end, Math.max(end, start - 1))));
    parts.push({ kind: 'code', text: text.slice(start + 3, close).trim() });
    end = close + 4;
  }
  return [...parts, ...linkParts(text.slice(end))];
}

function linkParts(text: string): TextPart[] {
  const parts: TextPart[] = [];
  let end = 0;
  for (const { 0: link, index, groups } of text.matchAll(LINK)) {
    const url = urlOf(link, groups);
    if (!url) continue;
    if (index > end) parts.push({ kind: 'plain', text: text.slice(end, index) });
    parts.push({ kind: 'link', text: link, url });
    end = index + link.length;
  }
  if (end < text.length) parts.push({ kind: 'plain', text: text.slice(end) });
  return parts;
}

function urlOf(link: string, groups: Record<string, string | undefined> = {}): string | undefined {
  if (groups.mail) return `mailto:${link}`;
  if (groups.web) return /^https?:/i.test(link) ? link : `https://${link}`;
  return groups.nostr;
}
