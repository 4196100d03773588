import { type RefObject, useEffect, useRef } from 'react';

/**
 * Keeps the row of a message on the screen when the list gets smaller, as when a keyboard opens. It does so until people
 * have scrolled the row away, or the list has gone elsewhere.
 */
export function useHeldRow(scroller: RefObject<HTMLElement | null>) {
  const held = useRef<Element>(undefined);
  const height = useRef(0);

  useEffect(() => {
    const { current: view } = scroller;
    if (!view) return;
    const observer = new ResizeObserver(() => {
      height.current = view.clientHeight;
      if (held.current) showWhole(held.current, view);
    });
    observer.observe(view);
    return () => observer.disconnect();
  }, [scroller]);

  return {
    hold(id: string) {
      held.current = scroller.current?.querySelector(`[data-id="${CSS.escape(id)}"]`) ?? undefined;
    },
    release() {
      held.current = undefined;
    },
    releaseWhenGone() {
      const { current: view } = scroller;
      if (!held.current || !view) return;
      // The browser scrolls, too, when the list gets another size, and tells it before the observer does.
      const isScrolledByPeople = view.clientHeight === height.current;
      if (isScrolledByPeople && !isOnScreen(held.current, view)) held.current = undefined;
    },
  };
}

function isOnScreen(row: Element, view: Element): boolean {
  const { top, bottom } = row.getBoundingClientRect();
  const { top: start, bottom: end } = view.getBoundingClientRect();
  return top < end && bottom > start;
}

/** Of a row that is higher than the list its beginning is shown. */
function showWhole(row: Element, view: Element): void {
  const { top, bottom } = row.getBoundingClientRect();
  const { top: start, bottom: end } = view.getBoundingClientRect();
  if (bottom > end) view.scrollBy({ top: Math.min(bottom - end, top - start) });
  else if (top < start) view.scrollBy({ top: top - start });
}
