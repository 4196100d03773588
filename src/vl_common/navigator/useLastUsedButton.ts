import { type FocusEvent, type RefObject, useLayoutEffect, useRef } from 'react';
import { focusTitle } from '../component/page/focusTitle.ts';

/** For a page: when people come back to it, the button that they used last has the focus again, or the title. */
export function useLastUsedButton(page: RefObject<HTMLElement | null>, isCurrent: boolean) {
  const giveBack = useRef(() => {});
  const wasCovered = useRef(false);

  useLayoutEffect(() => {
    if (isCurrent && wasCovered.current) {
      giveBack.current();
      if (page.current) focusTitle(page.current);
    }
    wasCovered.current = !isCurrent;
  }, [page, isCurrent]);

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
