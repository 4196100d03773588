import type { VLNavigator } from './VLNavigator.ts';

/** Follows the phone's back button and gesture: for that the browser's history has one entry more, which they remove. */
export function followBackButton(navigator: VLNavigator): void {
  const wait = () => history.pushState('something to close', '');
  addEventListener('popstate', () => {
    if (navigator.goBack()) return wait(); // at once: a second step back may follow before the page has gone
    history.back();
    // An installed app stays open in the background, so the entry is needed again when people come back.
    addEventListener('pointerdown', wait, { once: true });
  });
  wait();
}
