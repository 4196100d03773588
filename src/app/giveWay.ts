import { serviceWorkers } from '../platform/browser/serviceWorkers.ts';
import { isHidden, whenSeenAgain } from '../platform/whenHidden.ts';
import type { MediaTurn } from '../vl_common/media/MediaTurn.ts';

/** In the address of a tab that has given way. The service worker has led it there, since a tab that sleeps cannot go. */
const HAS_GIVEN_WAY = '?hasGivenWay';

/** Starts this tab anew, with the databases if another tab can give way. */
export function goOnHere(): void {
  const controller = serviceWorkers?.controller;
  if (controller) controller.postMessage('goOnHere');
  else location.reload();
}

/** Lets people go on in another tab, unless they see this one, or have a call here. */
export function giveWay({ isCallOn }: MediaTurn): void {
  serviceWorkers?.addEventListener('message', ({ data, ports: [answer] }) => {
    if (data === 'isNeeded') answer?.postMessage(!isHidden() || isCallOn.value);
  });
}

/** Resolves at once, or when people come back to a tab that has given way. */
export async function untilWanted(): Promise<void> {
  if (location.search !== HAS_GIVEN_WAY) return;
  if (isHidden()) await new Promise<void>((resolve) => whenSeenAgain(resolve));
  history.replaceState(history.state, '', '/');
}
