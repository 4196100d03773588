import { schnorr } from '@noble/curves/secp256k1.js';
import type { Curve } from './Curve.ts';

const LENGTH = 32;
const { Point } = schnorr;

// For a few signatures: to prepare for many, as the library does, takes a slow phone half a second.
Point.BASE.precompute(4);

/** Computes in JavaScript: a small file, and slow. */
export const smallCurve: Curve = {
  getPublicKey: (privateKey) => schnorr.getPublicKey(privateKey),
  sign: (id, privateKey, random) => schnorr.sign(withLength(id), privateKey, random),
  verify: (signature, id, publicKey) => schnorr.verify(signature, withLength(id), publicKey),
  shareSecret(privateKey, publicKey) {
    const point = Point.fromBytes(Uint8Array.of(2, ...withLength(publicKey)));
    return point.multiply(Point.Fn.fromBytes(privateKey)).toBytes(true).slice(1);
  },
};

/** The library would also sign longer texts. */
function withLength(bytes: Uint8Array): Uint8Array {
  if (bytes.length !== LENGTH) throw new RangeError(`These are ${bytes.length} bytes`);
  return bytes;
}
