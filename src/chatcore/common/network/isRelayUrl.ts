/** Whether somebody's text can be called as a relay. */
export function isRelayUrl(text: string): boolean {
  return /^wss?:\/\//i.test(text) && URL.canParse(text);
}
