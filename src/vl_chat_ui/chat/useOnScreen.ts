import { type RefObject, useEffect, useRef } from 'react';

export interface OnScreenProps {
  /** All messages of which something can be seen, whenever these are others. */
  onMessagesSeen?: (ids: ReadonlySet<string>) => void;
}

/** Which rows people can see. More are drawn than fit on the screen. */
export function useOnScreen(
  scroller: RefObject<HTMLElement | null>,
  { onMessagesSeen }: OnScreenProps,
): void {
  const observer = useRef<IntersectionObserver>(undefined);

  useEffect(() => {
    if (!onMessagesSeen) return;
    const seen = new Set<string>();
    const follow = (changes: IntersectionObserverEntry[]) => {
      for (const { target, isIntersecting } of changes) {
        const { id = '' } = target instanceof HTMLElement ? target.dataset : {};
        if (isIntersecting) seen.add(id);
        else seen.delete(id);
      }
      onMessagesSeen(new Set(seen));
    };
    observer.current = new IntersectionObserver(follow, { root: scroller.current });
    return () => {
      observer.current?.disconnect();
      onMessagesSeen(new Set());
    };
  }, [scroller, onMessagesSeen]);

  // A row that is watched already stays so, and one that is gone is forgotten.
  useEffect(() => {
    const rows = scroller.current?.querySelectorAll('[data-id]') ?? [];
    for (const row of rows) observer.current?.observe(row);
  });
}
