/** Where the service that hosts this relay answers over HTTP. */
export function extractBaseUrlFromRelay(relayUrl: string): string {
  const { protocol, host } = new URL(relayUrl);
  return `${protocol.replace(/^ws/, 'http')}//${host}`;
}

/** A hosted circle's relay is named by its path. */
export function extractTenantIdFromRelay(relayUrl: string): string | undefined {
  if (!URL.canParse(relayUrl)) return undefined;
  return withoutSlash(new URL(relayUrl).pathname).slice(1) || undefined;
}

/** Capitals in the host, the usual port and slashes at the end make no difference. */
export function isSameRelay(one: string, other: string): boolean {
  return plainRelay(one) === plainRelay(other);
}

/** For people. Blanks and marks of direction in an address could make it look like a sentence of the app. */
export function plainRelay(relayUrl: string): string {
  return withoutSlash(URL.canParse(relayUrl) ? new URL(relayUrl).href : relayUrl);
}

/** With and without slashes at its end it is the same relay. The expression looks at each slash once. */
export function withoutSlash(relayUrl: string): string {
  return relayUrl.replace(/(?<!\/)\/+$/, '');
}
