/*
 * Signs random ids in a worker and checks those signatures there with the bare library. The caller
 * gets the same signatures as hex for the app's own check, so both sides do the same work.
 */
import { bytesToHex } from '@noble/hashes/utils.js';
import type { Signed } from '../src/nostr/verifySignatures.ts';
import { offer } from '../src/platform/remote.ts';

/** Nothing but the library's own calls, on bytes that lie ready. */
const bareSignatures = {
  async make(count: number): Promise<Signed[]> {
    const { signSchnorr, xOnlyPointFromScalar } = await library();
    return Array.from({ length: count }, () => {
      const [id, key] = [randomBytes(), randomBytes()];
      const [pubkey, sig] = [xOnlyPointFromScalar(key), signSchnorr(id, key)];
      signed.push([id, pubkey, sig]);
      return { id: bytesToHex(id), pubkey: bytesToHex(pubkey), sig: bytesToHex(sig) };
    });
  },

  // Needs `make` before it, for with nothing signed it returns true. It stops at the first
  // signature that fails.
  async verifyAll(): Promise<boolean> {
    const { verifySchnorr } = await library();
    return signed.every((parts) => verifySchnorr(...parts));
  },
};

export type BareSignatures = typeof bareSignatures;

const signed: [id: Uint8Array, pubkey: Uint8Array, sig: Uint8Array][] = [];
/**
 * The module is loaded once, and later calls get the same one.
 */
const library = () => import('tiny-secp256k1');
const randomBytes = () => crypto.getRandomValues(new Uint8Array(32));

offer(bareSignatures);
