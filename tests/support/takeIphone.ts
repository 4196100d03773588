import { onTestFinished } from 'vitest';

/** For the rest of the test all widgets look as on an iPhone. */
export function takeIphone(): void {
  const { dataset } = document.documentElement;
  dataset.look = 'ios';
  onTestFinished(() => {
    delete dataset.look;
  });
}
