/**
 * Keys and signatures, all in hexadecimal: https://github.com/bitcoin/bips/blob/master/bip-0340.mediawiki
 * For workers only: until the fast curve is there, each of these calls takes a slow phone some milliseconds.
 */
import { bytesToHex, hexToBytes, randomBytes } from '@noble/hashes/utils.js';
import type { Curve } from './Curve.ts';
import { smallCurve } from './smallCurve.ts';

/** What the fast curve has to fetch, and all others would have to wait for on a slow network. */
const LARGE_FILE = new URL(
  '../../../node_modules/tiny-secp256k1/lib/secp256k1.wasm',
  import.meta.url,
);
/** So many calls are worth fetching it. Somebody new makes fewer until they have written to their first friend. */
const MANY = 200;

let curve: Curve = smallCurve;
let calls = 0;

hasLargeFile()
  .then((hasIt) => (hasIt ? changeOver() : undefined))
  .catch(console.error); // many calls try again

export function getPublicKey(privateKey: string): string {
  return bytesToHex(best().getPublicKey(hexToBytes(privateKey)));
}

export function sign(id: string, privateKey: string): string {
  return bytesToHex(best().sign(hexToBytes(id), hexToBytes(privateKey), randomBytes(32)));
}

/** Whether `pubkey` has signed `id`. */
export function verify({ id, pubkey, sig }: { id: string; pubkey: string; sig: string }): boolean {
  try {
    return best().verify(hexToBytes(sig), hexToBytes(id), hexToBytes(pubkey));
  } catch {
    return false; // no key, or no signature at all
  }
}

/** What only the two owners of these keys can compute, not hashed. */
export function shareSecret(privateKey: string, publicKey: string): Uint8Array {
  return best().shareSecret(hexToBytes(privateKey), hexToBytes(publicKey));
}

/** Returns the fastest curve that is there. */
function best(): Curve {
  calls++;
  if (calls % MANY === 0 && curve === smallCurve) changeOver().catch(() => {}); // as many again try again
  return curve;
}

async function changeOver(): Promise<void> {
  const { fastCurve } = await import('./fastCurve.ts');
  curve = fastCurve;
}

/** Only a browser may lack it: it stores the app after the first start. */
async function hasLargeFile(): Promise<boolean> {
  return !globalThis.caches || (await caches.match(LARGE_FILE)) !== undefined;
}
