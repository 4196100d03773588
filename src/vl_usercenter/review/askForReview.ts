import type { VLClient } from '../../vl_common/VLApp.ts';
import type { AppReviewManager } from './AppReviewManager.ts';

/**
 * For moments when people have just done something with the app. Nobody waits for it: a silent store would hold up a
 * saved name.
 */
export function askForReview(client: VLClient): void {
  inStore(client, (manager) => manager.onProfileUpdated());
}

/** People are asked once they know the app. */
export function countLaunch(client: VLClient): void {
  inStore(client, (manager) => manager.prepare());
}

/** A browser has no store: nothing is counted, kept or loaded there. */
function inStore({ host }: VLClient, run: (manager: AppReviewManager) => Promise<unknown>): void {
  const { appStore, preferences } = host;
  if (!appStore) return;
  import('./AppReviewManager.ts')
    .then(({ AppReviewManager }) => run(new AppReviewManager(appStore, preferences)))
    .catch(console.error);
}
