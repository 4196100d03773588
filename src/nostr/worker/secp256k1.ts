/**
 * Keys and signatures, all in hexadecimal: https://github.com/bitcoin/bips/blob/master/bip-0340.mediawiki
 * For workers only: the WebAssembly behind it is large.
 */
import { bytesToHex, hexToBytes, randomBytes } from '@noble/hashes/utils.js';
import { pointMultiply, signSchnorr, verifySchnorr, xOnlyPointFromScalar } from 'tiny-secp256k1';

export function getPublicKey(privateKey: string): string {
  return bytesToHex(xOnlyPointFromScalar(hexToBytes(privateKey)));
}

export function sign(id: string, privateKey: string): string {
  return bytesToHex(signSchnorr(hexToBytes(id), hexToBytes(privateKey), randomBytes(32)));
}

/** Whether `pubkey` has signed `id`. */
export function verify({ id, pubkey, sig }: { id: string; pubkey: string; sig: string }): boolean {
  try {
    return verifySchnorr(hexToBytes(id), hexToBytes(pubkey), hexToBytes(sig));
  } catch {
    return false; // no key, or no signature at all
  }
}

/** What only the two owners of these keys can compute, not hashed. */
export function shareSecret(privateKey: string, publicKey: string): Uint8Array {
  const point = pointMultiply(hexToBytes(`02${publicKey}`), hexToBytes(privateKey), true);
  if (!point) throw new Error('These keys have no secret in common');
  return point.slice(1);
}
