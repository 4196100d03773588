import { type PointerEvent, useRef } from 'react';

const LARGEST = 3;
const DOUBLE_TAP = 300;

/** A picture under the fingers: two of them or a double tap make it larger, and one that flings it away closes it. */
export function useZoom(close: () => void) {
  const fingers = useRef(new Map<number, { x: number; y: number }>());
  const view = useRef({ scale: 1, x: 0, y: 0 });
  const lastTap = useRef(0);

  function draw(element: HTMLElement, isSmooth: boolean) {
    const { scale, x, y } = view.current;
    element.style.transition = isSmooth ? 'transform 150ms' : 'none';
    element.style.transform = `translate(${x}px, ${y}px) scale(${scale})`;
  }

  function onPointerDown(event: PointerEvent<HTMLElement>) {
    event.currentTarget.setPointerCapture(event.pointerId);
    fingers.current.set(event.pointerId, { x: event.clientX, y: event.clientY });
  }

  function onPointerMove(event: PointerEvent<HTMLElement>) {
    const before = fingers.current.get(event.pointerId);
    if (!before) return;
    const now = { x: event.clientX, y: event.clientY };
    const [other] = [...fingers.current].filter(([id]) => id !== event.pointerId);
    if (other) {
      const distance = (finger: typeof now) =>
        Math.hypot(finger.x - other[1].x, finger.y - other[1].y) || 1;
      const scale = (view.current.scale * distance(now)) / distance(before);
      view.current.scale = Math.min(LARGEST, Math.max(0.7, scale));
    } else {
      view.current.x += now.x - before.x;
      view.current.y += now.y - before.y;
    }
    fingers.current.set(event.pointerId, now);
    draw(event.currentTarget, false);
  }

  function onPointerUp(event: PointerEvent<HTMLElement>) {
    fingers.current.delete(event.pointerId);
    if (fingers.current.size) return;
    const { scale, x, y } = view.current;
    const isTap = Math.hypot(x, y) < 5;
    if (scale <= 1 && Math.abs(y) > event.currentTarget.clientHeight / 4) return close();
    if (scale <= 1) view.current = { scale: 1, x: 0, y: 0 };
    if (isTap && event.timeStamp - lastTap.current < DOUBLE_TAP)
      view.current = { scale: scale === 1 ? 2 : 1, x: 0, y: 0 };
    lastTap.current = isTap ? event.timeStamp : 0;
    draw(event.currentTarget, true);
  }

  return { onPointerDown, onPointerMove, onPointerUp, onPointerCancel: onPointerUp };
}
