import { type MouseEvent as Click, type PointerEvent, useRef } from 'react';
import { type PageEntry, type PageStack, readingDirection, TRANSITION_MS } from './PageStack.ts';

const FAST_PX_PER_MS = 0.6;
/** If a finger moves less, it is a tap. */
const TAP_PX = 4;

interface Swipe {
  start: number;
  startTime: number;
  /** Missing until the finger moves. */
  animations?: Animation[];
}

/** The finger moves the page's own opening animation back and forth. */
export function useSwipeBack(stack: PageStack, entry: PageEntry) {
  const current = useRef<Swipe>(null);
  const isSheet = entry.transition === 'sheet';

  /** Returns how many pixels the finger has moved in the direction in which the page closes. */
  function distance({ start }: Swipe, event: PointerEvent): number {
    return placeOf(event) - start;
  }
  function placeOf({ clientX, clientY }: PointerEvent): number {
    return isSheet ? clientY : clientX * readingDirection();
  }

  function openShareOf(swipe: Swipe, event: PointerEvent): number {
    const share = 1 - distance(swipe, event) / (isSheet ? innerHeight : innerWidth);
    return Math.min(0.999, Math.max(0.001, share)); // an animation that is at its end would start again
  }

  function isDecided(swipe: Swipe, event: PointerEvent): boolean {
    const speed = distance(swipe, event) / Math.max(1, event.timeStamp - swipe.startTime);
    return openShareOf(swipe, event) < 0.5 || speed > FAST_PX_PER_MS;
  }

  function onPointerDown(event: PointerEvent<HTMLElement>) {
    if (stack.isMoving) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    current.current = { start: placeOf(event), startTime: event.timeStamp };
  }

  function onPointerMove(event: PointerEvent) {
    const swipe = current.current;
    if (!swipe) return;
    if (!swipe.animations) {
      if (stack.isMoving || distance(swipe, event) < TAP_PX) return;
      swipe.animations = stack.animate(entry, 'linear');
      for (const animation of swipe.animations) animation.pause();
    }
    const openShare = openShareOf(swipe, event);
    for (const animation of swipe.animations) animation.currentTime = openShare * TRANSITION_MS;
  }

  async function onPointerEnd(event: PointerEvent) {
    const swipe = current.current;
    current.current = null;
    if (!swipe?.animations) return;
    const { animations } = swipe;
    const isGoingBack = event.type === 'pointerup' && isDecided(swipe, event);
    for (const animation of animations) {
      animation.playbackRate = isGoingBack ? -1 : 1;
      animation.play();
    }
    await stack.finishMove(animations, () => {
      if (isGoingBack) stack.remove(entry);
      else stack.settle(entry, animations);
    });
  }

  /** The strip for the finger covers part of the page and the back button, so it passes taps on to what lies below. */
  function onClick({ currentTarget, clientX, clientY }: Click) {
    const [strip, below] = document.elementsFromPoint(clientX, clientY);
    if (strip !== currentTarget) return; // the mouse was dragged and released elsewhere
    below?.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }));
  }

  return {
    onPointerDown,
    onPointerMove,
    onPointerUp: onPointerEnd,
    onPointerCancel: onPointerEnd,
    onClick,
  };
}
