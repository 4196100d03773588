import type { ThreadPoolManager } from '../../../chatcore/common/thread/ThreadPoolManager.ts';
import { Nip19 } from '../../../nostr/codecs/identifiers/Nip19.ts';
import { Failure } from '../../../platform/Failure.ts';
import type { AccountModel } from './AccountModel.ts';

export const AccountHelperEx = {
  /** Returns the stored private key. Decrypting it takes a moment: do it once, and keep the key in memory. */
  async getPrivateKey(
    { pubkey, encryptedPrivKey, defaultPassword }: AccountModel,
    { runAlgorithmTask, runOtherTask }: ThreadPoolManager,
  ): Promise<string> {
    const key = await runAlgorithmTask.decryptPrivateKey(encryptedPrivKey, defaultPassword);
    const owner = key && (await runOtherTask.getPublicKey(key));
    if (owner === pubkey) return key;
    throw new Failure('ForeignKeyError', 'The stored key does not belong to this account');
  },

  /** Returns the private key as people write it down: "nsec1…". Empty when a signer holds the key. */
  getEncodedPrivkey({ privateKey }: AccountModel): string {
    return privateKey ? Nip19.encodePrivkey(privateKey) : '';
  },
};
