import { focusTitle } from './focusTitle.ts';

const FOCUSABLE = 'button, [tabindex="0"]';

/**
 * The `ref` of what may go while it has the focus, like the row of somebody who was removed. The next one of its kind on the
 * page gets it, or else the title: a screen reader would begin anywhere.
 */
export function passFocusOn(element: HTMLElement | null): () => void {
  const page = element?.closest('main')?.parentElement;
  const kind = element?.classList[0];
  return () => {
    if (!page || !kind || !element.contains(document.activeElement)) return;
    const all = [...page.getElementsByClassName(kind)];
    const place = all.indexOf(element);
    const next = all[place + 1] ?? all[place - 1];
    // The whole page may go with the element: only then is it known.
    queueMicrotask(() => {
      if (!page.isConnected) return;
      const button = next?.matches(FOCUSABLE) ? next : next?.querySelector(FOCUSABLE);
      if (next?.isConnected && button instanceof HTMLElement) button.focus({ preventScroll: true });
      else focusTitle(page);
    });
  };
}
