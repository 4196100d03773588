import { useLayoutEffect, useRef } from 'react';

/**
 * Whoever leaves a dialog or a menu goes on where they were. The focus returns at once: the library gives it back when
 * all has left the screen, and takes it away from what has opened meanwhile.
 */
export function useFocusReturn(isOpen: boolean): void {
  const giveBack = useRef(() => {});

  useLayoutEffect(() => {
    if (!isOpen) return giveBack.current();
    const { activeElement } = document;
    if (!(activeElement instanceof HTMLElement)) return;
    // Left to the browser, it would show on a button after every text that was typed in a sheet.
    const focusVisible = activeElement.matches(':focus-visible');
    giveBack.current = () => activeElement.focus({ preventScroll: true, focusVisible });
  }, [isOpen]);
}
