/** Runs in a page: what stands on it, but not all of it. */
export function cutTexts(): HTMLElement[] {
  const texts = [...document.querySelectorAll<HTMLElement>('body *')].filter(
    (element) => element.textContent && !element.closest('[inert]') && element.checkVisibility(),
  );
  return texts.filter((text) => {
    const { overflowX, overflowY } = getComputedStyle(text);
    const { left, right } = text.getBoundingClientRect();
    return (
      (overflowX === 'hidden' && text.scrollWidth > text.clientWidth) ||
      (overflowY === 'hidden' && text.scrollHeight > text.clientHeight) ||
      left < 0 ||
      right > innerWidth
    );
  });
}
