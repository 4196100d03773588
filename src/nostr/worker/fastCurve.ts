import { pointMultiply, signSchnorr, verifySchnorr, xOnlyPointFromScalar } from 'tiny-secp256k1';
import type { Curve } from './Curve.ts';

/** Computes in WebAssembly: a large file, and up to ten times as fast. */
export const fastCurve: Curve = {
  getPublicKey: (privateKey) => xOnlyPointFromScalar(privateKey),
  sign: (id, privateKey, random) => signSchnorr(id, privateKey, random),
  verify: (signature, id, publicKey) => verifySchnorr(id, publicKey, signature),
  shareSecret(privateKey, publicKey) {
    const point = pointMultiply(Uint8Array.of(2, ...publicKey), privateKey, true);
    if (!point) throw new Error('These keys have no secret in common');
    return point.slice(1);
  },
};
