/** Runs in a page, and finds what stands on it, but not all of it. What can be scrolled into view is not cut. */
export function cutTexts(): HTMLElement[] {
  const written = [...document.querySelectorAll<HTMLElement>('body *:not([inert], [inert] *)')]
    .filter((element) => element.checkVisibility())
    .filter(({ childNodes }) => [...childNodes].some((node) => node instanceof Text));
  return written.filter(isCut);

  function isCut(element: HTMLElement): boolean {
    const range = document.createRange();
    range.selectNodeContents(element);
    const text = range.getBoundingClientRect();
    if (text.right <= 0 || text.left >= innerWidth) return false; // beside the screen, like a closed drawer
    for (let box: HTMLElement | null = element; box; box = box.parentElement) {
      const { overflowX, overflowY } = getComputedStyle(box);
      const { left, right, top, bottom } = box.getBoundingClientRect();
      if (overflowX === 'auto' || overflowY === 'auto') return false;
      if (overflowX !== 'visible' && (text.left < left - 1 || text.right > right + 1)) return true;
      if (overflowY !== 'visible' && (text.top < top - 1 || text.bottom > bottom + 1)) return true;
    }
    return text.left < 0 || text.right > innerWidth;
  }
}
