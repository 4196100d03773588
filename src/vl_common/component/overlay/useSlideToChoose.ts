import { type TouchEvent, useRef } from 'react';

/** Lets a finger slide over the rows of a menu and choose the one where it leaves the screen. */
export function useSlideToChoose(close: () => void) {
  const row = useRef<HTMLElement | undefined>(undefined);
  const isSliding = useRef(false);

  return {
    onTouchStart(event: TouchEvent) {
      isSliding.current = false;
      row.current = rowUnder(event.touches[0]);
    },
    onTouchMove(event: TouchEvent) {
      const next = rowUnder(event.touches[0]);
      if (next === row.current) return;
      if (next && row.current) navigator.vibrate?.(10);
      next?.focus();
      row.current = next;
      isSliding.current = true;
    },
    onTouchEnd(event: TouchEvent) {
      if (!isSliding.current) return;
      event.preventDefault(); // otherwise the browser would add a click
      if (row.current) row.current.click();
      else close();
    },
  };
}

function rowUnder(touch: { clientX: number; clientY: number } | undefined) {
  const element = touch && document.elementFromPoint(touch.clientX, touch.clientY);
  return element?.closest<HTMLElement>('[role="menuitem"]') ?? undefined;
}
