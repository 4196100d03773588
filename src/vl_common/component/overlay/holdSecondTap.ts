import { LONG_PRESS_MS } from '../../utils/useLongPress.ts';
import styles from './holdSecondTap.module.css';
import { LATEST_TAP, type Overlays } from './Overlays.ts';

/** Of the patch where a finger was, in pixels. */
const WIDTH = 80;
/** What does something at once. Other rows, and pictures, lead on: a finger that scrolls may come down there any time. */
const ACTS = '[data-acts]';
const BACK = '[data-acts="back"]';

/**
 * The second half of a double tap would choose something in the menu or page that the first half has just opened, or on the
 * page to which it has led back. So for a moment an invisible patch lies where the finger was, and takes the taps there.
 * Taps elsewhere and the keyboard work.
 */
export function holdSecondTap(overlays: Overlays): () => void {
  const patches = new Set<Element>();
  let lastTouch: PointerEvent | undefined;
  let wasBack = false;

  /** Follows fingers down and up: the second tap may have begun when something opens, and would end there. */
  function onTouch(event: PointerEvent) {
    const { button, target } = event;
    lastTouch = button === 0 ? event : undefined;
    if (target instanceof Element && !patches.has(target)) wasBack = target.closest(BACK) !== null;
  }

  function lay() {
    const { milliseconds, place } = overlays.heldTaps.value;
    const area = place?.getBoundingClientRect() ?? areaAround(lastTouch);
    if (!area) return;
    const patch = newPatch(area);
    patches.add(patch);
    document.body.append(patch);
    const isBack = !place && wasBack;
    // A busy phone draws late: the time counts from when people see what is new.
    requestAnimationFrame(() => {
      // Whoever taps “Back” on one page after the other means it.
      if (isBack && isAbove(patch, BACK)) return remove(patch);
      setTimeout(() => {
        if (place || !isAbove(patch, ACTS)) remove(patch);
        else setTimeout(() => remove(patch), LATEST_TAP - milliseconds);
      }, milliseconds);
    });
  }
  /** Returns whether the finger would find such an element if there were no patch. */
  function isAbove(patch: Element, selector: string): boolean {
    const { x, y, width, height } = patch.getBoundingClientRect();
    const all = document.elementsFromPoint(x + width / 2, y + height / 2);
    return Boolean(all.find((element) => !patches.has(element))?.closest(selector));
  }
  function remove(patch: Element) {
    patches.delete(patch);
    patch.remove();
  }
  /** Whoever has typed since then means the button that is there now. */
  function lift() {
    for (const patch of patches) remove(patch);
  }

  addEventListener('pointerdown', onTouch, true);
  addEventListener('pointerup', onTouch, true);
  addEventListener('input', lift, true);
  const leave = overlays.heldTaps.subscribe(lay);
  return () => {
    leave();
    removeEventListener('pointerdown', onTouch, true);
    removeEventListener('pointerup', onTouch, true);
    removeEventListener('input', lift, true);
    lift();
  };
}

/** Returns nothing for a finger that has been down for long: it has opened a menu itself, and no second tap follows. */
function areaAround(touch: PointerEvent | undefined): DOMRect | undefined {
  if (!touch) return undefined;
  const { type, timeStamp, clientX, clientY } = touch;
  if (type === 'pointerdown' && performance.now() - timeStamp >= LONG_PRESS_MS) return undefined;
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
