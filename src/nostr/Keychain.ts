import { bytesToHex, randomBytes } from '@noble/hashes/utils.js';

/** A key pair, in hexadecimal. */
export interface Keychain {
  readonly private: string;
  readonly public: string;
}

/** For private keys, and whatever else nobody may guess. */
export function generate64RandomHexChars(): string {
  return bytesToHex(randomBytes(32));
}
