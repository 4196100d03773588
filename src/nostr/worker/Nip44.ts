/** Encrypted payloads: https://github.com/nostr-protocol/nips/blob/master/44.md */
import { xchacha20 } from '@noble/ciphers/chacha.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { base64 } from '@scure/base';
import { Unreadable } from '../Unreadable.ts';
import { decodeText } from './decodeText.ts';
import * as Nip44v2 from './Nip44v2.ts';
import { shareSecret } from './secp256k1.ts';

export const Nip44 = {
  encrypt(text: string, peer: string, privateKey: string): string {
    return Nip44v2.encrypt(text, conversationKey(privateKey, peer));
  },

  /** Reads version 2, and version 1, which is not written any more. */
  decrypt(payload: string, peer: string, privateKey: string): string {
    try {
      const [version] = base64.decode(payload.slice(0, 4));
      return version === 1
        ? decryptVersion1(payload, Nip44.shareSecret(privateKey, peer))
        : Nip44v2.decrypt(payload, conversationKey(privateKey, peer));
    } catch (error) {
      throw new Unreadable(`The NIP-44 payload cannot be read: ${error}`);
    }
  },

  /** The key of version 1, and of secret chats. */
  shareSecret(privateKey: string, peer: string): Uint8Array {
    try {
      return sha256(shareSecret(privateKey, peer));
    } catch {
      throw new Unreadable('These keys have no secret in common');
    }
  },
};

function conversationKey(privateKey: string, peer: string): Uint8Array {
  return Nip44v2.getConversationKey(shareSecret(privateKey, peer));
}

/** A nonce and the text, with nothing that tells whether it is whole. */
function decryptVersion1(payload: string, key: Uint8Array): string {
  const data = base64.decode(payload);
  return decodeText(xchacha20(key, data.subarray(1, 25), data.subarray(25)));
}
