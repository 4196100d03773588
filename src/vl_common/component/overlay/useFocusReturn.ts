import { useLayoutEffect, useRef } from 'react';

/**
 * Returns the focus to where it was before a dialog or a menu opened, as soon as that closes. The library does it only
 * after the closing animation, and would take the focus from what has opened meanwhile.
 */
export function useFocusReturn(isOpen: boolean): void {
  const giveBack = useRef(() => {});

  useLayoutEffect(() => {
    if (!isOpen) return giveBack.current();
    const { activeElement } = document;
    if (!(activeElement instanceof HTMLElement)) return;
    // Otherwise the browser would draw the focus frame around the button after people have typed in a sheet.
    const focusVisible = activeElement.matches(':focus-visible');
    giveBack.current = () => activeElement.focus({ preventScroll: true, focusVisible });
  }, [isOpen]);
}
