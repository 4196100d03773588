// An inner module of the library: a new version may move it.
import { ghash } from '@noble/ciphers/_polyval.js';
import { hexToBytes } from '@noble/hashes/utils.js';

export const BLOCK = 16;

type Bytes = Uint8Array<ArrayBuffer>;

/**
 * Returns a function that unlocks parts of what `encryptFile` has locked. `position` has to be the start of a block.
 * This works since AES-GCM is counter mode with a proof at the end. Without the end nothing is proven, and a wrong key
 * makes noise: don't store these parts.
 */
export async function partOpener(
  key: string,
  nonce = '',
): Promise<(position: number, locked: Bytes) => Promise<Bytes>> {
  const secret = Uint8Array.from(hexToBytes(key));
  const aes = await crypto.subtle.importKey('raw', secret, 'AES-CTR', false, [
    'encrypt',
    'decrypt',
  ]);
  const zero = new Uint8Array(BLOCK);
  const iv = nonce ? hexToBytes(nonce) : zero;
  if (iv.length !== BLOCK) throw new Error('Only the whole file can be unlocked');
  const hashKey = await crypto.subtle.encrypt(
    { name: 'AES-CTR', counter: zero, length: 32 },
    aes,
    zero,
  );
  // A nonce of 12 bytes would be the counter's beginning. One of 16 is hashed, together with its length in bits.
  const hashed = new Uint8Array(2 * BLOCK);
  hashed.set(iv);
  hashed[2 * BLOCK - 1] = 8 * BLOCK;
  const first = ghash(hashed, new Uint8Array(hashKey));

  return async (position, locked) => {
    const counter = Uint8Array.from(first);
    const end = new DataView(counter.buffer, 12);
    end.setUint32(0, end.getUint32(0) + 1 + position / BLOCK); // begins at 0 again after 32 bits, as in AES-GCM
    const mode = { name: 'AES-CTR', counter, length: 32 };
    return new Uint8Array(await crypto.subtle.decrypt(mode, aes, locked));
  };
}
