import { type FocusEvent, useLayoutEffect, useRef } from 'react';

/** For a list whose rows may leave: the keyboard goes on at the one that takes the place. */
export function useLastingFocus(rowCount: number) {
  const list = useRef<HTMLUListElement>(null);
  const place = useRef(0);

  useLayoutEffect(() => {
    if (!place.current || document.activeElement !== document.body) return;
    const next = Math.min(place.current, rowCount);
    list.current?.querySelector<HTMLElement>(`[aria-posinset="${next}"] button`)?.focus();
  }, [rowCount]);

  return {
    ref: list,
    onFocus({ target }: FocusEvent) {
      place.current = Number(target.closest('li')?.ariaPosInSet);
    },
    // Nobody hears it of a row that leaves.
    onBlur() {
      place.current = 0;
    },
  };
}
