import { startTransition, useEffect, useReducer, useRef } from 'react';

/** More rows than a phone shows at once. */
const FIRST_SCREEN = 20;

/**
 * Returns which rows of a long list to draw now, since hundreds at once would block a slow phone. `ids` begins with the rows
 * that people look at. The first screen is there at once, and a few rows follow with every second frame: scrolling comes
 * before them, and has the other frames to catch up.
 */
export function useFewAtATime<Id>(ids: readonly Id[], inOneFrame: number): ReadonlySet<Id> {
  const drawn = useRef<ReadonlySet<Id>>(new Set());
  const [, drawMore] = useReducer((times: number) => times + 1, 0);

  const waiting = ids.filter((id) => !drawn.current.has(id));
  const missing = FIRST_SCREEN - (ids.length - waiting.length);
  const later = new Set(waiting.slice(Math.max(inOneFrame, missing)));
  const now = new Set(ids.filter((id) => !later.has(id)));

  useEffect(() => {
    drawn.current = now;
    if (!later.size) return;
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => startTransition(drawMore));
    });
    return () => cancelAnimationFrame(frame);
  });
  return now;
}
