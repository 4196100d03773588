export function isValidPubKey(text: string): boolean {
  return /^[0-9a-f]{64}$/i.test(text);
}
