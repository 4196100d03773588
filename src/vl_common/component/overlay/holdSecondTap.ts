import styles from './holdSecondTap.module.css';
import type { Overlays } from './Overlays.ts';

const DOUBLE_TAP_MS = 500;

/**
 * The second half of a double tap would choose something in the menu or page that the first half has just opened. So for
 * a moment an invisible patch lies where the finger was, and takes the taps there. Taps elsewhere and the keyboard work.
 */
export function holdSecondTap(overlays: Overlays): () => void {
  const patch = document.createElement('div');
  patch.className = styles.patch ?? '';
  for (const type of ['touchstart', 'pointerdown', 'mousedown', 'click'])
    patch.addEventListener(type, hold, { passive: false });

  let lastTap: PointerEvent | undefined;
  let timer = 0;

  function onPointerDown(event: PointerEvent) {
    // A mouse opens menus while it is still pressed. A finger does so only with a long press, and no second tap follows.
    lastTap = event.pointerType === 'mouse' && event.button === 0 ? event : undefined;
  }
  function onPointerUp(event: PointerEvent) {
    if (event.button === 0) lastTap = event;
  }
  function lay() {
    if (!lastTap) return;
    patch.style.left = `${lastTap.clientX}px`;
    patch.style.top = `${lastTap.clientY}px`;
    document.body.append(patch);
    clearTimeout(timer);
    timer = window.setTimeout(() => patch.remove(), DOUBLE_TAP_MS);
  }

  addEventListener('pointerdown', onPointerDown, true);
  addEventListener('pointerup', onPointerUp, true);
  const leave = overlays.arrivals.subscribe(lay);
  return () => {
    leave();
    removeEventListener('pointerdown', onPointerDown, true);
    removeEventListener('pointerup', onPointerUp, true);
    clearTimeout(timer);
    patch.remove();
  };
}

/** Hides the event from all others: a menu would take it for a tap beside the menu, and close. */
function hold(event: Event) {
  event.preventDefault();
  event.stopImmediatePropagation();
}
