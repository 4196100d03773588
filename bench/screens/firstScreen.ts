import { shown } from './painted.ts';
import type { Screen } from './Screen.ts';

/** The start of the app for somebody new. */
export const firstScreen: Screen = {
  async measure() {
    await shown('button');
    return [`start of the app to the first screen: ${performance.now().toFixed(0)} ms`];
  },
};
