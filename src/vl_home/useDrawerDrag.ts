import { type PointerEvent, useRef } from 'react';
import { readingDirection } from '../vl_common/navigator/PageStack.ts';

const EDGE_PX = 50;
const TREMOR_PX = 10;
const FAST_PX_PER_MS = 0.4;

interface Drag {
  x: number;
  y: number;
  time: number;
  isMoving: boolean;
}

/** Returns listeners for the frame around page and drawer. A finger opens it from the edge, and closes it anywhere. */
export function useDrawerDrag(isOpen: boolean, onOpenChange: (isOpen: boolean) => void) {
  const current = useRef<Drag>(null);

  function onPointerDown({
    clientX,
    clientY,
    pointerType,
    timeStamp,
    currentTarget,
  }: PointerEvent) {
    const { left, right } = currentTarget.getBoundingClientRect();
    const fromEdge = readingDirection() > 0 ? clientX - left : right - clientX;
    if (pointerType === 'mouse' || !(isOpen || fromEdge < EDGE_PX)) return;
    current.current = { x: clientX, y: clientY, time: timeStamp, isMoving: false };
  }

  function onPointerMove(event: PointerEvent<HTMLElement>) {
    const drag = current.current;
    if (!drag) return;
    const frame = event.currentTarget;
    if (!drag.isMoving) {
      const [across, along] = [Math.abs(event.clientX - drag.x), Math.abs(event.clientY - drag.y)];
      if (Math.max(across, along) < TREMOR_PX) return;
      if (along > across) {
        current.current = null;
        return;
      }
      drag.isMoving = true;
      frame.setPointerCapture(event.pointerId);
      frame.dataset.dragging = '';
    }
    frame.style.setProperty('--open', String(openShare(drag, event)));
  }

  function onPointerEnd(event: PointerEvent<HTMLElement>) {
    const drag = current.current;
    current.current = null;
    if (!drag?.isMoving) return;
    const frame = event.currentTarget;
    delete frame.dataset.dragging;
    frame.style.removeProperty('--open');
    const speed = distance(drag, event) / Math.max(1, event.timeStamp - drag.time);
    const isFast = Math.abs(speed) > FAST_PX_PER_MS;
    onOpenChange(isFast ? speed > 0 : openShare(drag, event) > 0.5);
  }

  function openShare(drag: Drag, event: PointerEvent<HTMLElement>): number {
    const width = event.currentTarget.lastElementChild?.clientWidth ?? 1;
    return Math.min(1, Math.max(0, Number(isOpen) + distance(drag, event) / width));
  }

  return {
    onPointerDown,
    onPointerMove,
    onPointerUp: onPointerEnd,
    onPointerCancel: onPointerEnd,
  };
}

function distance({ x }: Drag, { clientX }: PointerEvent): number {
  return (clientX - x) * readingDirection();
}
