import { shown } from './painted.ts';
import type { Screen } from './Screen.ts';

/** What somebody new waits for. */
export const firstScreen: Screen = {
  async measure() {
    await shown('button');
    return [`start of the app to the first screen: ${performance.now().toFixed(0)} ms`];
  },
};
