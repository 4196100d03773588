/** Returns whether a text can be the address of a relay. */
export function isRelayUrl(text: string): boolean {
  return /^wss?:\/\//i.test(text) && URL.canParse(text);
}
