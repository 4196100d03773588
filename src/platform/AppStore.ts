/** The store that the app came from. A browser has none. */
export interface AppStore {
  /** Whether it can ask for a review without leaving the app. */
  isReviewAvailable(): Promise<boolean>;
  /** Asks for a review. The store decides whether people see the question. */
  requestReview(): Promise<void>;
  /** Opens the app's own page in the store. Returns whether it has opened. */
  openListing(): Promise<boolean>;
}
