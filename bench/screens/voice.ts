/*
 * Opens the chat, records five times and times the way from the press that ends a recording to one
 * more message row.
 */
import { middleOf } from '../timing.ts';
import { painted, shown } from './painted.ts';
import type { Screen } from './Screen.ts';
import { share } from './share.ts';

const ROUNDS = 5;
const MICROPHONE = '[aria-label="Record a voice message"]';

/** Somebody talks in the only chat, for two seconds each time. */
export const voice: Screen = {
  store: share.store,

  async measure() {
    press(await shown('li button'));
    press(await shown(MICROPHONE));
    // The press before brings up the button with `aria-pressed`. This one element then starts and
    // ends each recording.
    const button = await shown(`[aria-pressed]${MICROPHONE}`);
    const times: number[] = [];
    while (times.length < ROUNDS) {
      press(button);
      await new Promise((resolve) => setTimeout(resolve, 2000));
      // Counted just before the second press, so only a row that comes after it ends the wait.
      const bubbles = count();
      const start = performance.now();
      press(button);
      while (count() === bubbles) await painted();
      times.push(performance.now() - start);
    }
    return [`from letting go to the bubble of a voice: ${middleOf(times).toFixed(0)} ms`];
  },
};

function press(button: Element): void {
  if (button instanceof HTMLElement) button.click();
}

function count(): number {
  return document.querySelectorAll('[data-id]').length;
}
