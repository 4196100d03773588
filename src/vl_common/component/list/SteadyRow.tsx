import { type ReactNode, useLayoutEffect, useRef } from 'react';

/** In milliseconds: until people have seen that something else is there, and their finger could stop. */
const SETTLING = 400;

interface SteadyRowProps {
  /** Where the row stands among all others. */
  place: number;
  children: ReactNode;
}

/**
 * A row of a list that rearranges itself. While it is new in its place it takes no tap: that was for the row which has just
 * been there.
 */
export function SteadyRow({ place, children }: SteadyRowProps) {
  const row = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const settling = row.current?.animate({ pointerEvents: ['none', 'none'] }, SETTLING);
    return () => settling?.cancel();
  }, [place]);
  return <div ref={row}>{children}</div>;
}
