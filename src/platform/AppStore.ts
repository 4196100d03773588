/** The store that the app came from. A browser has none. */
export interface AppStore {
  /** Whether it can ask for a review without leaving the app. */
  isReviewAvailable(): Promise<boolean>;
  /** Whether people see the question, the store alone decides. */
  requestReview(): Promise<void>;
  /** The app's own page there. Answers whether it has opened. */
  openListing(): Promise<boolean>;
}
