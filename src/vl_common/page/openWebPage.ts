/** Opens a page outside of the app. The page does not learn from where it was opened. */
export function openWebPage(href: string): void {
  const link = document.createElement('a');
  Object.assign(link, { href, target: '_blank', rel: 'noopener noreferrer' });
  link.click();
}
