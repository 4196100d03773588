import type { VLNavigator } from './VLNavigator.ts';

/** The phone's back button and gesture: an entry in the browser's history stands for whatever can be closed. */
export function followBackButton(navigator: VLNavigator): void {
  const wait = () => history.pushState('something to close', '');
  addEventListener('popstate', async () => {
    if (await navigator.goBack()) return wait();
    history.back();
    // An installed app is only put aside, and still here when people come back.
    addEventListener('pointerdown', wait, { once: true });
  });
  wait();
}
