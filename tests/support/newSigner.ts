import { generate64RandomHexChars, keychainOf } from '../../src/nostr/Keychain.ts';
import { KeySigner } from '../../src/nostr/signers/KeySigner.ts';
import { tasks } from '../../src/nostr/worker/tasks.ts';

/** A new person, or the one with this key. */
export async function newSigner(privateKey = generate64RandomHexChars()): Promise<KeySigner> {
  return new KeySigner(await keychainOf(privateKey, tasks), tasks);
}
