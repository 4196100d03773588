import { type MouseEvent, useEffect, useRef } from 'react';

/**
 * Puts off taps while a circle opens, and repeats the last one as soon as it is open. The element stays the same, and does
 * then what people meant. Returns the listener for taps, which has to hear of them first.
 */
export function usePostponedTap(isOpening: boolean): (event: MouseEvent) => void {
  const tapped = useRef<HTMLElement>(null);
  useEffect(() => {
    if (isOpening) return;
    tapped.current?.click();
    tapped.current = null;
  }, [isOpening]);
  return (event) => {
    if (!isOpening) return;
    event.stopPropagation();
    if (event.target instanceof Element)
      tapped.current = event.target.closest('button, [role="menuitem"]');
  };
}
