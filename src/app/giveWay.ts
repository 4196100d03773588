import { serviceWorkers } from '../platform/browser/serviceWorkers.ts';
import { isHidden, whenSeenAgain } from '../platform/whenHidden.ts';
import type { MediaTurn } from '../vl_common/media/MediaTurn.ts';
import { areDatabasesFree, DATABASES_LOCK } from './workers/databasesLock.ts';

/** In the address of a tab that has given way. The service worker has led it there, since a tab that sleeps cannot go. */
const HAS_GIVEN_WAY = '?hasGivenWay';

/** The name of a lock. The tab that has it is the next one to go on. */
const NEXT_TAB = 'nextTab';

/** In milliseconds: so long at most a tab that starts anew is without the databases. */
const RELOADING = 5000;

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

/**
 * Resolves at once, or for a tab that has given way, when people come back to it. It also goes on when no other tab has the
 * app any more, or nobody would hear of new messages.
 */
export async function untilWanted(): Promise<void> {
  if (location.search !== HAS_GIVEN_WAY) return;
  const seenAgain = new Promise<void>((resolve) => whenSeenAgain(resolve));
  if (isHidden()) await Promise.race([seenAgain, untilAlone()]);
  history.replaceState(history.state, '', '/');
}

/**
 * Resolves for one tab after the other: of several that go on at once, all but one would give up. Ends also when people have
 * come back meanwhile, since this tab itself has the databases then.
 */
async function untilAlone(): Promise<void> {
  await navigator.locks.request(NEXT_TAB, async () => {
    do {
      await navigator.locks.request(DATABASES_LOCK, () => {});
      await new Promise((resolve) => setTimeout(resolve, RELOADING));
    } while (location.search === HAS_GIVEN_WAY && !(await areDatabasesFree()));
  });
}
