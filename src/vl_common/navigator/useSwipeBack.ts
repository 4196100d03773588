import { type PointerEvent, useRef } from 'react';
import {
  allFinished,
  type PageEntry,
  type PageStack,
  readingDirection,
  TRANSITION_MS,
} from './PageStack.ts';

const FAST_PX_PER_MS = 0.6;

interface Swipe {
  startX: number;
  startTime: number;
  animations: Animation[];
}

/** The finger moves the page's own opening animation back and forth. */
export function useSwipeBack(stack: PageStack, entry: PageEntry) {
  const current = useRef<Swipe>(null);

  function onPointerDown(event: PointerEvent<HTMLElement>) {
    if (stack.isMoving) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    const animations = stack.animate(entry, 'linear');
    for (const animation of animations) animation.pause();
    current.current = { startX: event.clientX, startTime: event.timeStamp, animations };
    onPointerMove(event);
  }

  function onPointerMove(event: PointerEvent) {
    if (!current.current) return;
    const openShare = openShareOf(current.current, event);
    for (const animation of current.current.animations)
      animation.currentTime = openShare * TRANSITION_MS;
  }

  async function onPointerEnd(event: PointerEvent) {
    const swipe = current.current;
    if (!swipe) return;
    current.current = null;
    const isGoingBack = event.type === 'pointerup' && isDecided(swipe, event);
    stack.isMoving = true;
    for (const animation of swipe.animations) {
      animation.playbackRate = isGoingBack ? -1 : 1;
      animation.play();
    }
    await allFinished(swipe.animations);
    stack.isMoving = false;
    if (isGoingBack) stack.remove(entry);
    else stack.settle(entry, swipe.animations);
  }

  return { onPointerDown, onPointerMove, onPointerUp: onPointerEnd, onPointerCancel: onPointerEnd };
}

function distance({ startX }: Swipe, { clientX }: PointerEvent): number {
  return (clientX - startX) * readingDirection();
}

function openShareOf(swipe: Swipe, event: PointerEvent): number {
  // An animation that is at its end would start again.
  return Math.min(0.999, Math.max(0.001, 1 - distance(swipe, event) / innerWidth));
}

function isDecided(swipe: Swipe, event: PointerEvent): boolean {
  const speed = distance(swipe, event) / Math.max(1, event.timeStamp - swipe.startTime);
  return openShareOf(swipe, event) < 0.5 || speed > FAST_PX_PER_MS;
}
