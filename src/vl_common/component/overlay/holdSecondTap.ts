import styles from './holdSecondTap.module.css';
import type { Overlays } from './Overlays.ts';

/** Of the patch where a finger was, in pixels. */
const WIDTH = 80;

/**
 * The second half of a double tap would choose something in the menu or page that the first half has just opened. So for
 * a moment an invisible patch lies where the finger was, and takes the taps there. Taps elsewhere and the keyboard work.
 */
export function holdSecondTap(overlays: Overlays): () => void {
  const patches = new Set<HTMLElement>();
  let lastTap: PointerEvent | undefined;

  function onPointerDown(event: PointerEvent) {
    // A mouse opens menus while it is still pressed. A finger does so only with a long press, and no second tap follows.
    lastTap = event.pointerType === 'mouse' && event.button === 0 ? event : undefined;
  }
  function onPointerUp(event: PointerEvent) {
    if (event.button === 0) lastTap = event;
  }
  function lay() {
    const { milliseconds, place } = overlays.heldTaps.value;
    const area = place?.getBoundingClientRect() ?? (lastTap && areaAround(lastTap));
    if (!area) return;
    const patch = newPatch(area);
    patches.add(patch);
    document.body.append(patch);
    setTimeout(() => {
      patches.delete(patch);
      patch.remove();
    }, milliseconds);
  }
  /** Whoever has typed since then means the button that is there now. */
  function lift() {
    for (const patch of patches) patch.remove();
    patches.clear();
  }

  addEventListener('pointerdown', onPointerDown, true);
  addEventListener('pointerup', onPointerUp, true);
  addEventListener('input', lift, true);
  const leave = overlays.heldTaps.subscribe(lay);
  return () => {
    leave();
    removeEventListener('pointerdown', onPointerDown, true);
    removeEventListener('pointerup', onPointerUp, true);
    removeEventListener('input', lift, true);
    lift();
  };
}

function areaAround({ clientX, clientY }: PointerEvent): DOMRect {
  return new DOMRect(clientX - WIDTH / 2, clientY - WIDTH / 2, WIDTH, WIDTH);
}

function newPatch({ x, y, width, height }: DOMRect): HTMLElement {
  const patch = document.createElement('div');
  patch.className = styles.patch ?? '';
  const style = { left: x, top: y, width, height };
  for (const [name, pixels] of Object.entries(style)) patch.style.setProperty(name, `${pixels}px`);
  for (const type of ['touchstart', 'pointerdown', 'mousedown', 'click'])
    patch.addEventListener(type, hold, { passive: false });
  return patch;
}

/** Hides the event from all others: a menu would take it for a tap beside the menu, and close. */
function hold(event: Event) {
  event.preventDefault();
  event.stopImmediatePropagation();
}
