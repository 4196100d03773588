import { bytesToHex, randomBytes } from '@noble/hashes/utils.js';
import type { NostrTasks } from './NostrTasks.ts';

/** A key pair, in hexadecimal. */
export interface Keychain {
  readonly private: string;
  readonly public: string;
}

/** For private keys, and all else that must be hard to guess. */
export function generate64RandomHexChars(): string {
  return bytesToHex(randomBytes(32));
}

export async function keychainOf(
  privateKey: string,
  tasks: Pick<NostrTasks, 'getPublicKey'>,
): Promise<Keychain> {
  return { private: privateKey, public: await tasks.getPublicKey(privateKey) };
}

/** For somebody new. */
export function generateNewKeychain(tasks: Pick<NostrTasks, 'getPublicKey'>): Promise<Keychain> {
  return keychainOf(generate64RandomHexChars(), tasks);
}
