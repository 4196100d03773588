import { sha256 } from '@noble/hashes/sha2.js';
import { utf8ToBytes } from '@noble/hashes/utils.js';

/** In bytes. */
const BLOCK = 64;
const SECRET = 32;
const GENERATION = 4;

const LABEL = utf8ToBytes('MLS 1.0 secret');
/** What is hashed with each secret. Every part but the first and the last follows its length; the generation is set later. */
const TEXT = Uint8Array.of(0, SECRET, LABEL.length, ...LABEL, GENERATION, 0, 0, 0, 0, 1);

/**
 * Returns the function that derives the secret after the one of `generation`, in a member's chain of message keys:
 * https://www.rfc-editor.org/rfc/rfc9420#section-9.1
 *
 * The library's own takes five times as long. Anybody in a group can send rubbish that seems to be thousands of messages
 * ahead, which only shows at the end of the chain. So this is HMAC written out, and all steps share their memory.
 */
export function chainDerivation(): (secret: Uint8Array, generation: number) => Uint8Array {
  const inner = new Uint8Array(BLOCK + TEXT.length);
  const outer = new Uint8Array(BLOCK + SECRET);
  inner.set(TEXT, BLOCK);
  const place = new DataView(inner.buffer, inner.length - 1 - GENERATION);
  return (secret, generation) => {
    place.setUint32(0, generation);
    for (let i = 0; i < BLOCK; i++) {
      const byte = secret[i] ?? 0;
      inner[i] = byte ^ 0x36;
      outer[i] = byte ^ 0x5c;
    }
    outer.set(sha256(inner), BLOCK);
    return sha256(outer);
  };
}
