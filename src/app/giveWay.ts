import { isHidden, whenSeenAgain } from '../platform/whenHidden.ts';
import type { MediaTurn } from '../vl_common/media/MediaTurn.ts';

/** Tabs ask each other for the databases under this name. */
const REQUESTS = 'databases';
/** Is kept in a tab that has given way, until people come back to it. */
const HAS_GIVEN_WAY = 'hasGivenWay';

/** Asks the tab that has the databases to give way. */
export function askForDatabases(): void {
  new BroadcastChannel(REQUESTS).postMessage('');
}

/** Lets people go on in another tab, unless they see this one, or have a call here. */
export function giveWay({ isCallOn }: MediaTurn): void {
  new BroadcastChannel(REQUESTS).onmessage = () => {
    if (!isHidden() || isCallOn.value) return;
    sessionStorage.setItem(HAS_GIVEN_WAY, 'true');
    location.reload();
  };
}

/** Resolves at once, or when people come back to a tab that has given way. */
export async function untilWanted(): Promise<void> {
  if (sessionStorage.getItem(HAS_GIVEN_WAY) && isHidden())
    await new Promise<void>((resolve) => whenSeenAgain(resolve));
  sessionStorage.removeItem(HAS_GIVEN_WAY);
}
