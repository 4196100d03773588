/** Small secrets, such as the key of the databases. A phone keeps them in its keystore. */
export interface SecureStore {
  get(name: string): Promise<string | undefined>;
  /** Resolves once the value outlives a crash. */
  set(name: string, value: string): Promise<void>;
  remove(name: string): Promise<void>;
}
