import {
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  type SyntheticEvent,
  type TouchEvent,
  useRef,
} from 'react';

export const LONG_PRESS_MS = 500;
const TREMOR_PX = 10;
/** In milliseconds: until then a browser asks for the menu, too, when a finger has opened it. */
const SAME_PRESS = 2000;

/** Handlers for the element around what is pressed. Right clicks and Enter count. The click afterwards is ignored. */
export function useLongPress(onLongPress: () => void) {
  const timer = useRef(0);
  const start = useRef({ x: 0, y: 0 });
  const wasLong = useRef(false);
  const pressedAt = useRef(0);

  function stop() {
    clearTimeout(timer.current);
  }

  function press() {
    stop();
    if (wasLong.current) return;
    wasLong.current = true;
    pressedAt.current = performance.now();
    onLongPress();
  }

  return {
    onPointerDown(event: PointerEvent) {
      if (!isWithin(event)) return;
      const { clientX, clientY, button } = event;
      stop();
      wasLong.current = false;
      start.current = { x: clientX, y: clientY };
      if (button === 0) timer.current = window.setTimeout(press, LONG_PRESS_MS);
    },
    onPointerMove({ clientX, clientY }: PointerEvent) {
      const { x, y } = start.current;
      if (Math.hypot(clientX - x, clientY - y) > TREMOR_PX) stop();
    },
    onPointerUp: stop,
    onPointerCancel: stop,
    onTouchEnd(event: TouchEvent) {
      // The browser would make a click of it, on whatever the long press has opened.
      if (wasLong.current && isWithin(event)) event.preventDefault();
    },
    // The keyboard's menu key works each time.
    onKeyDownCapture() {
      wasLong.current = false;
    },
    /** On what can have the focus, but does nothing else when Enter is pressed. */
    onKeyDown(event: KeyboardEvent) {
      if (event.key === 'Enter' && isWithin(event) && !isControl(event)) press();
    },
    onContextMenu(event: MouseEvent) {
      event.preventDefault();
      // A screen reader asks for it without a finger or a key, and each time it means another press.
      if (performance.now() - pressedAt.current > SAME_PRESS) wasLong.current = false;
      if (isWithin(event)) press();
    },
    onClickCapture(event: MouseEvent) {
      if (!isWithin(event)) return;
      const isFromKeyboard = event.detail === 0;
      if (wasLong.current && !isFromKeyboard) event.stopPropagation();
      wasLong.current = false;
    },
  };
}

function isControl({ target }: SyntheticEvent): boolean {
  return target instanceof Element && target.closest('button, a') !== null;
}

/** React also tells what happens in the menu that the long press has opened, although it lies elsewhere on the page. */
function isWithin({ currentTarget, target }: SyntheticEvent): boolean {
  return target instanceof Node && currentTarget.contains(target);
}
