import { serviceWorkers } from '../platform/browser/serviceWorkers.ts';
import { isHidden, whenSeenAgain } from '../platform/whenHidden.ts';
import type { MediaTurn } from '../vl_common/media/MediaTurn.ts';
import { areDatabasesFree } from './workers/databasesLock.ts';

/** In the address of a tab that has given way. The service worker has led it there, since a tab that sleeps cannot go. */
const HAS_GIVEN_WAY = '?hasGivenWay';

/** Has another tab free the databases if it can give way. This one waits for them meanwhile. */
export async function goOnHere(): Promise<void> {
  if (isHidden() || (await areDatabasesFree())) return;
  serviceWorkers?.controller?.postMessage('goOnHere');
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
