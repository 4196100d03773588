import { generate64RandomHexChars } from '../../src/nostr/Keychain.ts';
import { KeySigner } from '../../src/nostr/KeySigner.ts';
import { nostrTasks } from '../../src/nostr/nostrTasks.ts';

/** A new person, or the one with this key. */
export async function newSigner(privateKey = generate64RandomHexChars()): Promise<KeySigner> {
  const publicKey = await nostrTasks.getPublicKey(privateKey);
  return new KeySigner({ private: privateKey, public: publicKey }, nostrTasks);
}
