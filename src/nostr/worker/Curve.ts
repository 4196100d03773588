/** What keys of this kind can do. Each function throws, or returns false, where something is no key or no signature. */
export interface Curve {
  /** Returns the public key: 32 bytes, as all others here. */
  getPublicKey(privateKey: Uint8Array): Uint8Array;
  /** `random` has 32 bytes, too. */
  sign(id: Uint8Array, privateKey: Uint8Array, random: Uint8Array): Uint8Array;
  verify(signature: Uint8Array, id: Uint8Array, publicKey: Uint8Array): boolean;
  /** Returns what only the two owners of these keys can compute, not hashed. */
  shareSecret(privateKey: Uint8Array, publicKey: Uint8Array): Uint8Array;
}
