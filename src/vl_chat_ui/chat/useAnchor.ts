import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';

/**
 * Keeps what is on the screen where it is, in a reversed scroller around one list of blocks. Most browsers do it by
 * themselves, Safari only since version 27: before that, rows that come below would move what people read.
 */
export function useAnchor(scroller: RefObject<HTMLElement | null>): void {
  const held = useRef<{ row: Element; toEnd: number }>(undefined);
  const sizes = useRef<ResizeObserver>(undefined);

  function hold() {
    const { current: view } = scroller;
    const list = view?.firstElementChild;
    if (!view || !list) return;
    const { row, toEnd = 0 } = held.current ?? {};
    // At the newest end the list shows what comes, as in all browsers.
    if (row?.isConnected && view.scrollTop) {
      const growth = distanceToEnd(row, list) - toEnd;
      if (growth) view.scrollBy({ top: -growth });
    }
    const top = firstOnScreen(view);
    held.current = top && { row: top, toEnd: distanceToEnd(top, list) };
  }

  // Runs before other effects scroll: they count on what is on the screen being in its old place.
  useLayoutEffect(() => {
    if (!browserHolds()) hold();
  });

  useEffect(() => {
    const { current: view } = scroller;
    if (browserHolds() || !view) return;
    sizes.current = new ResizeObserver(hold);
    view.addEventListener('scroll', hold);
    return () => {
      sizes.current?.disconnect();
      view.removeEventListener('scroll', hold);
    };
  }, [scroller]);

  // To observe a block again changes nothing, and the observer forgets removed blocks by itself.
  useEffect(() => {
    if (!sizes.current) return;
    for (const block of scroller.current?.firstElementChild?.children ?? [])
      sizes.current.observe(block);
  });
}

function browserHolds(): boolean {
  return CSS.supports('overflow-anchor', 'auto');
}

function distanceToEnd(row: Element, list: Element): number {
  return list.getBoundingClientRect().bottom - row.getBoundingClientRect().top;
}

function firstOnScreen(view: Element): Element | undefined {
  const { top } = view.getBoundingClientRect();
  const rows = [...view.querySelectorAll('[data-id]')];
  return rows.find((row) => row.getBoundingClientRect().bottom > top);
}
