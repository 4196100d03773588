import { useEffect, useReducer, useRef } from 'react';

/** More than a screen holds. */
const AT_ONCE = 20;

/**
 * Hundreds of new rows would hold up a slow phone: those where the reader looks come first, the others with the next
 * frames. Without `lookedAt` that is the end of the list.
 */
export function useFewAtATime<Item extends { id: string }>(
  items: Item[],
  lookedAt?: string,
): Item[] {
  const drawn = useRef<ReadonlySet<string>>(new Set());
  const [, drawMore] = useReducer((frames: number) => frames + 1, 0);

  const center = lookedAt ? items.findIndex(({ id }) => id === lookedAt) : items.length;
  const later = new Set(
    items
      .map(({ id }, index) => ({ id, distance: Math.abs(index - center) }))
      .filter(({ id }) => !drawn.current.has(id))
      .sort((a, b) => a.distance - b.distance)
      .slice(AT_ONCE)
      .map(({ id }) => id),
  );
  const now = items.filter(({ id }) => !later.has(id));

  useEffect(() => {
    drawn.current = new Set(now.map(({ id }) => id));
    if (later.size === 0) return;
    const frame = requestAnimationFrame(drawMore);
    return () => cancelAnimationFrame(frame);
  });
  return now;
}
