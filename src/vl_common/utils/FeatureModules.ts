/** What each feature module offers to the others. A page is a function that answers when it closes. */
export interface FeatureModules {
  vl_chat: {
    ContactUserInfoPage(user: { pubkey: string }): Promise<void>;
  };
}
