import { type FocusEvent, useLayoutEffect, useRef } from 'react';

/** For a page: when people come back to it, the button that they used last has the focus again. */
export function useLastUsedButton(isCurrent: boolean) {
  const giveBack = useRef(() => {});

  useLayoutEffect(() => {
    if (isCurrent) giveBack.current();
  }, [isCurrent]);

  return {
    // Noted at once: by the time the next page opens, the focus may be in a dialog that asked something first.
    onFocus({ target }: FocusEvent<HTMLElement>) {
      // Another page is coming in above this one, which is not inert yet.
      if (!isCurrent) return target.blur();
      // Otherwise the browser would draw the focus frame whenever people have typed on the other page.
      const focusVisible = target.matches(':focus-visible');
      giveBack.current = () => {
        if (target instanceof HTMLButtonElement)
          target.focus({ preventScroll: true, focusVisible });
      };
    },
  };
}
