import { type RefObject, useEffect } from 'react';

export interface OnScreenProps {
  /** All messages of which something can be seen, whenever these are others. */
  onMessagesSeen?: (ids: ReadonlySet<string>) => void;
}

/**
 * Which rows people can see. Many more are drawn than fit on the screen, and watching them would slow down scrolling: so
 * rows are watched only while something of their block can be seen.
 */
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
        const id = target.getAttribute('data-id');
        if (id === null) watchRows(target, isIntersecting);
        else if (isIntersecting) seen.add(id);
        else seen.delete(id);
      }
      onMessagesSeen(new Set(seen));
    };
    const observer = new IntersectionObserver(follow, { root });
    const watchRows = (block: Element, isSeen: boolean) => {
      for (const row of block.querySelectorAll('[data-id]')) {
        if (isSeen) observer.observe(row);
        else {
          observer.unobserve(row);
          seen.delete(row.getAttribute('data-id') ?? '');
        }
      }
    };
    const watchBlock = (block: Element) => {
      observer.unobserve(block); // or nothing would be told of new rows in it
      observer.observe(block);
    };
    root.querySelectorAll('[data-block]').forEach(watchBlock);
    // A row that is gone is forgotten by itself.
    const arrivals = new MutationObserver((changes) => {
      const changed = new Set(changes.flatMap(({ target, addedNodes }) => [target, ...addedNodes]));
      for (const part of changed)
        if (part instanceof Element && part.matches('[data-block]')) watchBlock(part);
    });
    arrivals.observe(root, { childList: true, subtree: true });
    return () => {
      arrivals.disconnect();
      observer.disconnect();
      onMessagesSeen(new Set());
    };
  }, [scroller, onMessagesSeen]);
}
