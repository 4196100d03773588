/**
 * Has a screen reader say which page this is, and go on from there: the button that led here is gone. Does nothing when
 * something else has the focus, like a field to type in. A chat's title is a button, and a film has none.
 */
export function focusTitle(page: HTMLElement): void {
  if (document.activeElement !== document.body) return;
  const heading = page.querySelector('h1');
  heading?.setAttribute('tabindex', '-1');
  const title = heading?.querySelector('button') ?? heading ?? page.querySelector('button');
  title?.focus({ preventScroll: true, focusVisible: false });
}
