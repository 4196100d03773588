import { type RefObject, useEffect } from 'react';

/** Of a row that shows less than this below the page's title, people can read nothing. */
const UNREADABLE = 24;

export interface OnScreenProps {
  /** Gets the ids of all messages on the screen whenever they have changed. */
  onMessagesSeen?: (ids: ReadonlySet<string>) => void;
}

/**
 * Tells which rows people can see. Many more are drawn than fit on the screen, and to observe them all would slow down
 * scrolling: so rows are observed only while a part of their block is on the screen. The browser may skip the others.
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
        if (id === null) {
          watchRows(target, isIntersecting);
          if (!isIntersecting && isWhole(target)) target.setAttribute('data-skippable', '');
        } else if (isIntersecting) seen.add(id);
        else seen.delete(id);
      }
      onMessagesSeen(new Set(seen));
    };
    const observer = new IntersectionObserver(follow, {
      root,
      rootMargin: `-${UNREADABLE}px 0px 0px`,
    });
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
      block.removeAttribute('data-skippable'); // new rows have to be measured first
      observer.unobserve(block); // otherwise the observer would not report it again, and new rows in it would be missed
      observer.observe(block);
    };
    // Calls back at once, and when people turn their phone: then the browser knows old heights of what it has skipped.
    let width = 0;
    const turns = new ResizeObserver(() => {
      if (root.clientWidth === width) return;
      width = root.clientWidth;
      root.querySelectorAll('[data-block]').forEach(watchBlock);
    });
    turns.observe(root);
    // The observer forgets removed rows by itself.
    const arrivals = new MutationObserver((changes) => {
      const changed = new Set(changes.flatMap(({ target, addedNodes }) => [target, ...addedNodes]));
      for (const part of changed)
        if (part instanceof Element && part.matches('[data-block]')) watchBlock(part);
    });
    arrivals.observe(root, { childList: true, subtree: true });
    return () => {
      turns.disconnect();
      arrivals.disconnect();
      observer.disconnect();
      onMessagesSeen(new Set());
    };
  }, [scroller, onMessagesSeen]);
}

/** Returns whether an older block stands before this one, which then gets no more of the older rows. */
function isWhole(block: Element): boolean {
  return block.previousElementSibling?.matches('[data-block]') ?? false;
}
