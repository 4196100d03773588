import { useEffect, useReducer, useRef } from 'react';

const AT_ONCE = 30;

/** Hundreds of new rows would hold up a slow phone: the newest come first, the others with the next frames. */
export function useFewAtATime<Item extends { id: string }>(items: readonly Item[]): Item[] {
  const drawn = useRef<ReadonlySet<string>>(new Set());
  const [, drawMore] = useReducer((frames: number) => frames + 1, 0);

  let room = AT_ONCE;
  const some = items
    .toReversed()
    .filter(({ id }) => drawn.current.has(id) || room-- > 0)
    .reverse();

  useEffect(() => {
    drawn.current = new Set(some.map(({ id }) => id));
    if (some.length === items.length) return;
    const frame = requestAnimationFrame(drawMore);
    return () => cancelAnimationFrame(frame);
  });
  return some;
}
