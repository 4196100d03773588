import type { VLNavigator } from './VLNavigator.ts';

/** The phone's back button and gesture: an entry in the browser's history stands for whatever can be closed. */
export function followBackButton(navigator: VLNavigator): void {
  const wait = () => history.pushState('something to close', '');
  addEventListener('popstate', () => {
    if (navigator.goBack()) return wait(); // at once: a second step back may follow before the page has gone
    history.back();
    // An installed app is only put aside, and still here when people come back.
    addEventListener('pointerdown', wait, { once: true });
  });
  wait();
}
