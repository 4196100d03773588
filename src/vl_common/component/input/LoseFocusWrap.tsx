import type { MouseEvent, ReactNode } from 'react';

const TAKES_TAPS = 'button, a, input, textarea, select, label, [tabindex]';

/** A tap beside the fields closes the keyboard. */
export function LoseFocusWrap({ children }: { children: ReactNode }) {
  function onClick({ target }: MouseEvent) {
    if (target instanceof Element && target.closest(TAKES_TAPS)) return;
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: with keys people leave a field by Tab
    <div style={{ display: 'contents' }} onClick={onClick}>
      {children}
    </div>
  );
}
