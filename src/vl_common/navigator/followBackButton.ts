import type { VLNavigator } from './VLNavigator.ts';

/** The phone's back button and gesture: an entry in the browser's history stands for whatever can be closed. */
export function followBackButton(navigator: VLNavigator): void {
  const wait = () => history.pushState('something to close', '');
  addEventListener('popstate', async () => {
    if (await navigator.goBack()) wait();
    else history.back();
  });
  wait();
}
