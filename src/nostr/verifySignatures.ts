/** Schnorr signatures: https://github.com/bitcoin/bips/blob/master/bip-0340.mediawiki */
import { hexToBytes } from '@noble/hashes/utils.js';
import { verifySchnorr } from 'tiny-secp256k1';

/** What of an event its signature holds together, all in hexadecimal. */
export interface Signed {
  id: string;
  pubkey: string;
  sig: string;
}

/** Tells for each whether `pubkey` has signed `id`. */
export function verifySignatures(events: Signed[]): boolean[] {
  return events.map(({ id, pubkey, sig }) => {
    try {
      return verifySchnorr(hexToBytes(id), hexToBytes(pubkey), hexToBytes(sig));
    } catch {
      return false; // no key, or no signature at all
    }
  });
}
