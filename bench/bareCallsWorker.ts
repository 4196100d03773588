/*
 * Runs in a worker and gives the benchmarks a lower bound: the curve library's work without the
 * app around it. Making frames also keeps their raw ids, keys and signatures here, and the checks
 * later run on those, so the frames have to be made first.
 */
import { bytesToHex, hexToBytes, randomBytes } from '@noble/hashes/utils.js';
import { Event } from '../src/nostr/Event.ts';
import { generate64RandomHexChars } from '../src/nostr/Keychain.ts';
import { offer } from '../src/platform/threads/remote.ts';

/** Runs only the library's own calls, on bytes that are ready in memory. */
const bareCalls = {
  /** Returns what a relay would send. */
  async makeFrames(count: number): Promise<string[]> {
    const { fastCurve } = await import('../src/nostr/worker/fastCurve.ts');
    return Array.from({ length: count }, (_, index) => {
      const key = randomBytes(32);
      const tags = [['h', generate64RandomHexChars()]];
      const content = `${index} ${'x'.repeat(400)}`;
      const publicKey = fastCurve.getPublicKey(key);
      const event = Event.unsigned({ kind: 445, tags, content }, bytesToHex(publicKey));
      const id = hexToBytes(event.id);
      const signature = fastCurve.sign(id, key, randomBytes(32));
      signed.push([id, publicKey, signature]);
      const sig = bytesToHex(signature);
      return JSON.stringify(['EVENT', 'chats', Event.toJson({ ...event, sig })]);
    });
  },

  // Checks the first `count` kept signatures. If fewer were made, it checks just those, and with
  // none it returns true.
  async verify(count: number): Promise<boolean> {
    const { verifySchnorr } = await import('tiny-secp256k1');
    return signed.slice(0, count).every((parts) => verifySchnorr(...parts));
  },

  async multiply(count: number): Promise<void> {
    const { pointMultiply } = await import('tiny-secp256k1');
    // The prefix 02 turns the bare x coordinate into a compressed point of 33 bytes.
    const point = hexToBytes(`02${GENERATOR}`);
    const key = hexToBytes(generate64RandomHexChars());
    for (let done = 0; done < count; done++) pointMultiply(point, key, true);
  },
};

export type BareCalls = typeof bareCalls;

const GENERATOR = '79be667ef9dcbbac55a06295ce870b07029bfcdb2dce28d959f2815b16f81798';
/**
 * Grows with each call of `makeFrames`. Bytes rather than hex, so that no decoding is measured.
 */
const signed: [id: Uint8Array, pubkey: Uint8Array, sig: Uint8Array][] = [];

// Comes last, when the constants that the methods use have their values.
offer(bareCalls);
