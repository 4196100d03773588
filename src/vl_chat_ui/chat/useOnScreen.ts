import { type RefObject, useEffect } from 'react';

export interface OnScreenProps {
  /** All messages of which something can be seen, whenever these are others. */
  onMessagesSeen?: (ids: ReadonlySet<string>) => void;
}

/** Which rows people can see. More are drawn than fit on the screen. */
export function useOnScreen(
  scroller: RefObject<HTMLElement | null>,
  { onMessagesSeen }: OnScreenProps,
): void {
  useEffect(() => {
    const { current: root } = scroller;
    if (!root || !onMessagesSeen) return;
    const seen = new Set<string>();
    const follow = (changes: IntersectionObserverEntry[]) => {
      for (const { target, isIntersecting } of changes) {
        const { id = '' } = target instanceof HTMLElement ? target.dataset : {};
        if (isIntersecting) seen.add(id);
        else seen.delete(id);
      }
      onMessagesSeen(new Set(seen));
    };
    const observer = new IntersectionObserver(follow, { root });
    const watch = (part: Element) => {
      if (part.matches('[data-id]')) observer.observe(part);
      for (const row of part.querySelectorAll('[data-id]')) observer.observe(row);
    };
    watch(root);
    // A row that is gone is forgotten by itself.
    const arrivals = new MutationObserver((changes) => {
      for (const { addedNodes } of changes)
        for (const node of addedNodes) if (node instanceof Element) watch(node);
    });
    arrivals.observe(root, { childList: true, subtree: true });
    return () => {
      arrivals.disconnect();
      observer.disconnect();
      onMessagesSeen(new Set());
    };
  }, [scroller, onMessagesSeen]);
}
