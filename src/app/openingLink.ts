/** What has opened the app, if it was a link: to the app's own web pages, or one that the device has handed over. */
export function openingLink(
  { pathname, search }: Pick<Location, 'pathname' | 'search'>,
  webOrigin: string,
): string | undefined {
  const handedOver = new URLSearchParams(search).get('link');
  if (handedOver) return handedOver;
  return pathname === '/' ? undefined : webOrigin + pathname + search;
}
