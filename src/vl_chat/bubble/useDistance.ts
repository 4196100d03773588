import { type RefObject, useEffect, useState } from 'react';

/** `near` is less than one screen away. */
export type Distance = 'far' | 'near' | 'seen';

/**
 * Returns how far a bubble is from the screen. Unlocking all files of a long chat would take a phone seconds, so each is
 * fetched when its bubble comes near. Once `hasEnded` is true the distance stays as it is.
 */
export function useDistance(place: RefObject<Element | null>, hasEnded: boolean): Distance {
  const [isNear, setNear] = useState(false);
  const [isSeen, setSeen] = useState(false);
  useEffect(() => {
    if (hasEnded || !place.current) return;
    const root = scrollerOf(place.current);
    const observers = [
      { rootMargin: '100%', tell: setNear },
      { rootMargin: '0%', tell: setSeen },
    ].map(({ rootMargin, tell }) => {
      const listen: IntersectionObserverCallback = (changes) =>
        tell(changes.at(-1)?.isIntersecting ?? false);
      return new IntersectionObserver(listen, { root, rootMargin });
    });
    for (const observer of observers) observer.observe(place.current);
    return () => {
      for (const observer of observers) observer.disconnect();
    };
  }, [place, hasEnded]);
  if (isSeen) return 'seen';
  return isNear ? 'near' : 'far';
}

/**
 * Returns the list that scrolls. Measured from the window, nothing beyond the edge of the conversation would ever be near.
 */
function scrollerOf(element: Element): Element | null {
  let { parentElement: parent } = element;
  while (parent && getComputedStyle(parent).overflowY !== 'auto') parent = parent.parentElement;
  return parent;
}
