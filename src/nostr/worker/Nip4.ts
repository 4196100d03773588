/** The older encrypted payloads: https://github.com/nostr-protocol/nips/blob/master/04.md */
import { cbc } from '@noble/ciphers/aes.js';
import { randomBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import { base64 } from '@scure/base';
import { Unreadable } from '../Unreadable.ts';
import { decodeText } from './decodeText.ts';
import { shareSecret } from './secp256k1.ts';

const SEPARATOR = '?iv=';

export const Nip4 = {
  encrypt(text: string, peer: string, privateKey: string): string {
    const iv = randomBytes(16);
    const ciphertext = cbc(shareSecret(privateKey, peer), iv).encrypt(utf8ToBytes(text));
    return base64.encode(ciphertext) + SEPARATOR + base64.encode(iv);
  },

  decrypt(payload: string, peer: string, privateKey: string): string {
    try {
      const end = payload.indexOf(SEPARATOR);
      const ciphertext = base64.decode(payload.slice(0, end));
      const iv = base64.decode(payload.slice(end + SEPARATOR.length));
      return decodeText(cbc(shareSecret(privateKey, peer), iv).decrypt(ciphertext));
    } catch (error) {
      throw new Unreadable(`The NIP-04 payload cannot be read: ${error}`);
    }
  },
};
