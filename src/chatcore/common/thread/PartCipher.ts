// An inner module of the library: a new version may move it.
import { ghash } from '@noble/ciphers/_polyval.js';
import { hexToBytes } from '@noble/hashes/utils.js';

export const BLOCK = 16;

/** What changes no other block when they are multiplied: AES-GCM writes its bits from left to right. */
const ONE = Uint8Array.from({ length: BLOCK }, (_, i) => (i ? 0 : 0x80));

type Bytes = Uint8Array<ArrayBuffer>;

/**
 * AES-GCM for files that come in parts, or would fill a phone's memory. It gives the same bytes as the browser's own, which
 * only takes whole files: that is counter mode, with a proof at the end.
 */
export class PartCipher {
  static async create(key: Uint8Array, nonce: Uint8Array): Promise<PartCipher> {
    const secret = Uint8Array.from(key);
    const [counting, hashing] = await Promise.all(
      ['AES-CTR', 'AES-GCM'].map((mode) =>
        crypto.subtle.importKey('raw', secret, mode, false, ['encrypt']),
      ),
    );
    if (!counting || !hashing) throw new Error('There is no key');
    const zero = new Uint8Array(BLOCK);
    const hashKey = await count(counting, zero, zero);
    return new PartCipher(counting, hashing, hashKey, firstBlock(nonce, hashKey));
  }

  private constructor(
    private readonly counting: CryptoKey,
    private readonly hashing: CryptoKey,
    private readonly hashKey: Bytes,
    private readonly first: Uint8Array,
  ) {}

  /**
   * Locks a part, or unlocks it: both are the same. `position` has to be the start of a block. A wrong key makes noise, so
   * don't store what was unlocked before the whole is proven.
   */
  change(position: number, part: Bytes): Promise<Bytes> {
    const counter = Uint8Array.from(this.first);
    const end = new DataView(counter.buffer, 12);
    end.setUint32(0, end.getUint32(0) + 1 + position / BLOCK); // begins at 0 again after 32 bits, as in AES-GCM
    return count(this.counting, counter, part);
  }

  /**
   * Returns the proof with which a locked file ends. All parts but the last have to be whole blocks.
   *
   * It is a sum: each block times a power of the hash key, and in JavaScript it takes many seconds for a film. The browser
   * computes such a sum of each part, as the proof of a file without content that is sent with this part in the clear.
   */
  async prove(parts: AsyncIterable<Bytes>): Promise<Bytes> {
    const { hashKey } = this;
    const maskOfSums = await this.maskedSumOf(new Uint8Array());
    let sum: Uint8Array = new Uint8Array(BLOCK);
    let length = 0;
    for await (const part of parts) {
      const ofLength = times(lengths(part.length, 0), hashKey);
      const ofPart = add(await this.maskedSumOf(part), maskOfSums, ofLength);
      const blocks = Math.ceil(part.length / BLOCK);
      sum = add(times(sum, power(hashKey, blocks)), ofPart);
      length += part.length;
    }
    const mask = await count(this.counting, Uint8Array.from(this.first), new Uint8Array(BLOCK));
    return add(sum, times(lengths(0, length), hashKey), mask);
  }

  /** Nobody ever sees these proofs, so they may all have the same nonce. */
  private async maskedSumOf(additionalData: Bytes): Promise<Uint8Array> {
    const mode = { name: 'AES-GCM', iv: new Uint8Array(12), additionalData };
    return new Uint8Array(await crypto.subtle.encrypt(mode, this.hashing, new Uint8Array()));
  }
}

/** Returns the nonce that a message names. Without one it is zero. */
export function nonceOf(text: string): Uint8Array {
  return text ? hexToBytes(text) : new Uint8Array(BLOCK);
}

/** A nonce of 12 bytes is how the counter begins. Any other is hashed in whole blocks, together with its length. */
function firstBlock(nonce: Uint8Array, hashKey: Uint8Array): Uint8Array {
  if (nonce.length === 12) return Uint8Array.of(...nonce, 0, 0, 0, 1);
  const blocks = new Uint8Array(Math.ceil(nonce.length / BLOCK) * BLOCK);
  blocks.set(nonce);
  return ghash(Uint8Array.of(...blocks, ...lengths(0, nonce.length)), hashKey);
}

async function count(key: CryptoKey, counter: Bytes, part: Bytes): Promise<Bytes> {
  const mode = { name: 'AES-CTR', counter, length: 32 };
  return new Uint8Array(await crypto.subtle.encrypt(mode, key, part));
}

/** Returns the last block that is hashed: how much was in the clear and how much was locked, in bits. */
function lengths(clear: number, locked: number): Bytes {
  const block = new Uint8Array(BLOCK);
  const view = new DataView(block.buffer);
  view.setBigUint64(0, BigInt(8 * clear));
  view.setBigUint64(8, BigInt(8 * locked));
  return block;
}

function add(...blocks: Uint8Array[]): Bytes {
  return Uint8Array.from({ length: BLOCK }, (_, i) =>
    blocks.reduce((sum, block) => sum ^ (block[i] ?? 0), 0),
  );
}

/** The hash of a single block is its product with the key. */
function times(block: Uint8Array, factor: Uint8Array): Uint8Array {
  return ghash(block, factor);
}

function power(factor: Uint8Array, exponent: number): Uint8Array {
  if (!exponent) return ONE;
  const half = power(factor, Math.floor(exponent / 2));
  const square = times(half, half);
  return exponent % 2 ? times(square, factor) : square;
}
