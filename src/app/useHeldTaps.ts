import { type MouseEvent, useEffect, useRef } from 'react';

/**
 * Holds taps while a circle opens, and repeats the last one as soon as it is open. The element stays the same, and does
 * then what people meant. Returns the listener for taps, which has to hear of them first.
 */
export function useHeldTaps(isHolding: boolean): (event: MouseEvent) => void {
  const tapped = useRef<HTMLElement>(null);
  useEffect(() => {
    if (isHolding) return;
    tapped.current?.click();
    tapped.current = null;
  }, [isHolding]);
  return (event) => {
    if (!isHolding) return;
    event.stopPropagation();
    if (event.target instanceof Element)
      tapped.current = event.target.closest('button, [role="menuitem"]');
  };
}
