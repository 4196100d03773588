import { type MouseEvent, type PointerEvent, type TouchEvent, useRef } from 'react';

const LONG_PRESS_MS = 500;
const TREMOR_PX = 10;

/** For the element around what is pressed. A right click counts too. What follows a long press is no tap. */
export function useLongPress(onLongPress: () => void) {
  const timer = useRef(0);
  const start = useRef({ x: 0, y: 0 });
  const wasLong = useRef(false);

  function stop() {
    clearTimeout(timer.current);
  }

  function press() {
    stop();
    if (wasLong.current) return;
    wasLong.current = true;
    onLongPress();
  }

  return {
    onPointerDown({ clientX, clientY, button }: PointerEvent) {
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
      // Otherwise the browser makes a click of it, on whatever the long press has opened.
      if (wasLong.current) event.preventDefault();
    },
    // The keyboard's menu key works each time.
    onKeyDownCapture() {
      wasLong.current = false;
    },
    onContextMenu(event: MouseEvent) {
      event.preventDefault();
      press();
    },
    onClickCapture(event: MouseEvent) {
      const isFromKeyboard = event.detail === 0;
      if (wasLong.current && !isFromKeyboard) event.stopPropagation();
      wasLong.current = false;
    },
  };
}
