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

  const waiting = items.filter(({ id }) => !drawn.current.has(id));
  const isNewScreen = lookedAt !== undefined || waiting.length === items.length;
  const usual = isHurried ? IN_A_HURRY : IN_ONE_FRAME;
  const room = isNewScreen ? ON_A_NEW_SCREEN : usual;
  const later = new Set(
    waiting.length > room ? nearestFirst(waiting, items, lookedAt).slice(room) : [],
  );
  const now = later.size > 0 ? items.filter((item) => !later.has(item)) : items;

  useEffect(() => {
    drawn.current = new Set(now.map(({ id }) => id));
    if (later.size === 0) return;
    const frame = requestAnimationFrame(drawMore);
    return () => cancelAnimationFrame(frame);
  });
  return now;
}

function nearestFirst<Item extends { id: string }>(
  some: Item[],
  items: Item[],
  lookedAt?: string,
): Item[] {
  if (!lookedAt) return some.toReversed();
  const center = items.findIndex(({ id }) => id === lookedAt);
  const distances = new Map(items.map((item, index) => [item, Math.abs(index - center)]));
  const distanceOf = (item: Item) => distances.get(item) ?? 0;
  return some.toSorted((a, b) => distanceOf(a) - distanceOf(b));
}
