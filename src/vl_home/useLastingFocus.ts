import { type FocusEvent, useLayoutEffect, useRef } from 'react';
import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import { useApp } from '../vl_common/VLApp.ts';

/** Keeps the keyboard's focus in a list when its row is removed: the next row gets it. */
export function useLastingFocus(rowCount: number) {
  const { shown } = useApp().overlays;
  const isCovered = useNotifier(shown).length > 0;
  const list = useRef<HTMLUListElement>(null);
  const place = useRef(0);

  useLayoutEffect(() => {
    if (!place.current || isCovered || document.activeElement !== document.body) return;
    const next = Math.min(place.current, rowCount);
    list.current?.querySelector<HTMLElement>(`[aria-posinset="${next}"] button`)?.focus();
  }, [rowCount, isCovered]);

  return {
    ref: list,
    onFocus({ target }: FocusEvent) {
      place.current = Number(target.closest('li')?.ariaPosInSet);
    },
    // A dialog returns the focus when it closes. A row that is removed sends no `blur`.
    onBlur() {
      if (!shown.value.length) place.current = 0;
    },
  };
}
