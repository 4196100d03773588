/** An app that may hold the user's key. */
export interface SignerConfig {
  packageName: string;
  displayName: string;
}

/** By the keys under which choices are stored, in the order in which they are offered. */
export type SignerConfigs = Readonly<Record<string, SignerConfig>>;
