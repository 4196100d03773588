import type { VLClient } from '../../vl_common/VLApp.ts';
import type { AppReviewManager } from './AppReviewManager.ts';

/**
 * To be called when people have just done something with the app. It returns at once: a slow store would hold up a
 * saved name.
 */
export function askForReview(client: VLClient): void {
  inStore(client, (manager) => manager.onProfileUpdated());
}

/** Counts the starts of the app: people are only asked once they know it. */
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
