import type { AppStore } from '../../platform/AppStore.ts';
import type { Preferences } from '../../platform/Preferences.ts';
import { RateMyAppAdapter } from './RateMyAppAdapter.ts';

/** `unavailable`: it is not the time to ask. */
export type AppReviewOutcome = 'prompted' | 'openedStoreListing' | 'unavailable' | 'error';

/** Now and then asks people to review the app in its store. */
export class AppReviewManager {
  private readonly conditions: RateMyAppAdapter;

  constructor(
    private readonly store: AppStore,
    preferences: Preferences,
  ) {
    this.conditions = new RateMyAppAdapter(preferences);
  }

  /** To be called once for each start of the app. */
  async prepare(): Promise<void> {
    await this.conditions.countLaunch();
  }

  /** Asks for a review if it is time. To be called when people have just done something with the app. */
  async onProfileUpdated(): Promise<AppReviewOutcome> {
    if (!this.conditions.shouldPrompt()) return 'unavailable';
    try {
      if (await this.store.isReviewAvailable()) {
        await this.conditions.markRequestReview();
        await this.store.requestReview();
        return 'prompted';
      }
    } catch (error) {
      console.error('The store could not ask for a review:', error);
    }
    return this.openStoreListing();
  }

  private async openStoreListing(): Promise<AppReviewOutcome> {
    try {
      if (!(await this.store.openListing())) return 'error';
      await this.conditions.markRated();
      return 'openedStoreListing';
    } catch (error) {
      console.error('The page in the store could not be opened:', error);
      return 'error';
    }
  }
}
