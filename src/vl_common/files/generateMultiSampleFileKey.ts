import { bytesToHex } from '@noble/hashes/utils.js';

const SAMPLE = 100;
const SAMPLES = 10;

/**
 * Tells files apart by their size and a few samples, so that it takes no time with a long video. For other modules: nobody
 * here calls it yet.
 */
export async function generateMultiSampleFileKey(file: Blob): Promise<string> {
  const { size } = file;
  if (!size) return '';
  const length = new DataView(new ArrayBuffer(8));
  length.setBigUint64(0, BigInt(size));
  const samples = Array.from({ length: SAMPLES }, (_, i) => {
    const isLast = i === SAMPLES - 1;
    const start = isLast ? Math.max(0, size - SAMPLE) : Math.floor((i / (SAMPLES - 1)) * size);
    return file.slice(start, start + SAMPLE);
  });
  try {
    const sampled = await new Blob([length, ...samples]).arrayBuffer();
    return bytesToHex(new Uint8Array(await crypto.subtle.digest('SHA-256', sampled)));
  } catch {
    return crypto.randomUUID(); // it is gone, or has changed: no other file is taken for it
  }
}
