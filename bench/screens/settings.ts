/*
 * Opens the preferences over 500 stored chats and times three things: the way to the page, a
 * change of theme and a step of the text size. `middleTime` splits each round into a preparation,
 * which is not timed, and the run that it returns, which is. The three parts work on one stack of
 * pages, so each must leave behind the page from which the next one starts.
 */
import { middleOf } from '../timing.ts';
import { painted, shown, tap } from './painted.ts';
import type { Screen } from './Screen.ts';
import { storeChats } from './storeChats.ts';

const CHATS = 500;
const ROUNDS = 9;

/** How soon a choice shows, with many chats behind the page. */
export const settings: Screen = {
  store: (core) => storeChats(core, CHATS),

  async measure({ navigator }) {
    await shown('li[aria-posinset]');
    ((await shown('header button')) as HTMLElement).click();
    const opening = await middleTime(async (round) => {
      // Round 0 finds the page still closed. Later rounds first leave the one opened before, and
      // after the last round it stays open for the next part.
      if (round) await navigator.pop();
      return () => openPage('Preferences', 'Preferences');
    });

    await openPage('ThemeAutomatic (Light)', 'Theme');
    const coloring = await middleTime(async (round) => async () => {
      // Round 0 taps "Dark", round 1 "Light" and so on, so no round chooses what the round before
      // has chosen.
      await tap(round % 2 ? 'Light' : 'Dark');
      await painted();
    });
    await navigator.pop();

    await openPage('Text size14', 'Text size');
    const slider = (await shown('[type="range"]')) as HTMLInputElement;
    const growing = await middleTime(async (round) => async () => {
      // Going up and down in turns keeps the slider within one step of where it began.
      if (round % 2) slider.stepDown();
      else slider.stepUp();
      // `stepUp` and `stepDown` raise no event themselves, so the page would not notice the new
      // value.
      slider.dispatchEvent(new Event('input', { bubbles: true }));
      await painted();
    });
    return [
      `tap to the page of preferences, over ${CHATS} chats: ${opening.toFixed(0)} ms`,
      `tap to the colours of the other theme: ${coloring.toFixed(0)} ms`,
      `step of the slider to the new text size: ${growing.toFixed(0)} ms`,
    ];
  },
};

async function openPage(button: string, title: string): Promise<void> {
  await tap(button);
  const last = () => [...document.querySelectorAll('h1')].at(-1);
  do await painted();
  while (last()?.textContent !== title);
}

/** Returns the middle time of all rounds. Each begins when everything has come to rest. */
async function middleTime(
  prepare: (round: number) => Promise<() => Promise<void>>,
): Promise<number> {
  const times: number[] = [];
  while (times.length < ROUNDS) {
    const run = await prepare(times.length);
    await new Promise((resolve) => setTimeout(resolve, 500));
    const start = performance.now();
    await run();
    times.push(performance.now() - start);
  }
  // Of nine sorted times this is the one at index 4.
  return middleOf(times);
}
