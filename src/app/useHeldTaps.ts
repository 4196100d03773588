import { type MouseEvent, useEffect, useRef } from 'react';

/**
 * For a page whose circle still opens: the last tap counts as soon as it is open. Its element stays the same, and does
 * then what people meant. Gives what is to hear of taps before anybody else.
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
