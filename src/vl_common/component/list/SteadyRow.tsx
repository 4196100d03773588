import { type ReactNode, useLayoutEffect, useRef } from 'react';

/** In milliseconds. People need that long to see that the rows have moved, and to stop their finger. */
const SETTLING = 400;

interface SteadyRowProps {
  /** Where the row stands among all others. */
  place: number;
  children: ReactNode;
}

/**
 * A row of a list that rearranges itself. For a moment after it has moved it takes no taps: they were meant for the row
 * that was there before.
 */
export function SteadyRow({ place, children }: SteadyRowProps) {
  const row = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const settling = row.current?.animate({ pointerEvents: ['none', 'none'] }, SETTLING);
    return () => settling?.cancel();
  }, [place]);
  return <div ref={row}>{children}</div>;
}
