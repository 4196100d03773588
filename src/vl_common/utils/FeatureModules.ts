/** What each feature module offers to the others. A page is a function that answers when it closes. */
export interface FeatureModules {
  vl_login: {
    /** Into another circle: one of the account's own, if there are any to restore, or a new one. */
    joinCircle(): Promise<void>;
  };
  vl_chat: {
    ContactUserInfoPage(user: { pubkey: string }): Promise<void>;
  };
}
