import { useEffect, useReducer, useRef } from 'react';

/** More than a screen holds. */
const ON_A_NEW_SCREEN = 20;
/** As many as a slow phone can draw while people scroll, without a delay that they notice. */
const IN_ONE_FRAME = 3;
/** When people are close to the end of what is drawn, where they would have to stop. */
const IN_A_HURRY = 12;

/**
 * Returns the items that are to be drawn now, since hundreds of new rows would block a slow phone. First come those
 * around the item `lookedAt`, or else at the end of the list, and the others with the next frames.
 */
export function useFewAtATime<Item extends { id: string }>(
  items: Item[],
  isHurried: boolean,
  lookedAt?: string,
): Item[] {
  const drawn = useRef<ReadonlySet<string>>(new Set());
  const [, drawMore] = useReducer((frames: number) => frames + 1, 0);

  const center = lookedAt ? items.findIndex(({ id }) => id === lookedAt) : items.length;
  const waiting = items
    .map(({ id }, index) => ({ id, distance: Math.abs(index - center) }))
    .filter(({ id }) => !drawn.current.has(id));
  const isNewScreen = lookedAt !== undefined || waiting.length === items.length;
  const usual = isHurried ? IN_A_HURRY : IN_ONE_FRAME;
  const room = isNewScreen ? ON_A_NEW_SCREEN : usual;
  const later = new Set(
    waiting
      .sort((a, b) => a.distance - b.distance)
      .slice(room)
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
