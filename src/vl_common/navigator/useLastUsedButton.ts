import { type FocusEvent, useLayoutEffect, useRef } from 'react';

/** For a page: whoever comes back to it goes on at the button that they used last. */
export function useLastUsedButton(isCurrent: boolean) {
  const giveBack = useRef(() => {});

  useLayoutEffect(() => {
    if (isCurrent) giveBack.current();
  }, [isCurrent]);

  return {
    // Noted at once: by the time the next page opens, the focus may be in a dialog that asked something first.
    onFocus({ target }: FocusEvent) {
      // Left to the browser, it would show after every text that was typed on the other page.
      const focusVisible = target.matches(':focus-visible');
      giveBack.current = () => {
        if (target instanceof HTMLButtonElement)
          target.focus({ preventScroll: true, focusVisible });
      };
    },
  };
}
