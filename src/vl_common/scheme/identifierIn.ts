/**
 * Returns the identifier in a link or a code: `npub1…` for "npub1…", "nostr:npub1…", "sovna:npub1…",
 * "sovna://nostr?value=npub1…" and for web pages whose address ends in it. `URL` does not parse most of these.
 */
export function identifierIn(text: string): string {
  const [address = '', query] = text
    .trim()
    .replace(/^(web\+)?(nostr|sovna):(\/\/)?/i, '')
    .split('?');
  const value = new URLSearchParams(query).get('value');
  return value || (address.split(/[/#]/).findLast(Boolean) ?? '');
}
