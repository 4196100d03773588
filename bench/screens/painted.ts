import { time } from '../timing.ts';

/** Resolves after the next frame has been drawn. */
export function painted(): Promise<void> {
  return new Promise((resolve) => {
    requestAnimationFrame(() => {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => resolve();
      port2.postMessage(0);
    });
  });
}

/** Resolves when something like that is on the screen. */
export async function shown(selector: string): Promise<Element> {
  for (;;) {
    const element = document.querySelector(selector);
    await painted();
    if (element) return element;
  }
}

/** Taps a button as soon as it is there. Returns the time at which that was. */
export async function tap(label: string): Promise<number> {
  for (;;) {
    const buttons = [...document.querySelectorAll('button')];
    const button = buttons.findLast(({ textContent }) => textContent?.trim() === label);
    if (button) {
      const time = performance.now();
      button.click();
      return time;
    }
    await painted();
  }
}

/** In milliseconds: how long a finger rests on what it taps. */
const TOUCH = 80;

/** Touches an element as a finger does. Returns how long it takes from the tap to something that is to be on the screen. */
export async function timeFromTap(element: Element, selector: string): Promise<number> {
  element.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  await new Promise((resolve) => setTimeout(resolve, TOUCH));
  element.dispatchEvent(new PointerEvent('pointerup', { bubbles: true })); // or it would become a long press
  return time(() => {
    (element as HTMLElement).click();
    return shown(selector);
  });
}

/** Returns how many milliseconds each frame took, as long as `draw` wants another one. */
export async function frames(draw: () => boolean): Promise<number[]> {
  const times: number[] = [];
  const nextFrame = () => new Promise<number>(requestAnimationFrame);
  let last = await nextFrame();
  while (draw()) {
    const now = await nextFrame();
    times.push(now - last);
    last = now;
  }
  return times;
}

/** Waits until all that follows a change has come to rest. */
export async function rest(): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve, 600));
}
