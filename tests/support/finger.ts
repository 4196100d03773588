import { cdp } from 'vitest/browser';

interface Point {
  x: number;
  y: number;
}

type TouchType = 'touchStart' | 'touchMove' | 'touchEnd';

/** A real finger on the screen, as the browser gets it from a phone. */
export const finger = {
  down: (place: Element | Point) => touch('touchStart', place),
  move: (place: Element | Point) => touch('touchMove', place),
  up: () => send('touchEnd'),

  async tap(place: Element | Point) {
    await finger.down(place);
    await finger.up();
  },
};

async function touch(type: TouchType, place: Element | Point): Promise<void> {
  if (!(place instanceof Element)) return send(type, place);
  await standstill();
  const { x, y, width, height } = place.getBoundingClientRect();
  return send(type, { x: x + width / 2, y: y + height / 2 });
}

/** Until nothing is on its way to another place. */
export async function standstill(): Promise<void> {
  const moves = document.getAnimations().filter((move) => move instanceof CSSTransition);
  await Promise.allSettled(moves.map((move) => move.finished));
}

/** The browser counts from the corner of its window, in which the test's frame may be drawn smaller. */
async function send(type: TouchType, place?: Point): Promise<void> {
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect(0, 0, innerWidth);
  const scale = frame.width / innerWidth;
  const touchPoints = place ? [{ x: frame.x + place.x * scale, y: frame.y + place.y * scale }] : [];
  await cdp().send('Input.dispatchTouchEvent', { type, touchPoints });
}
