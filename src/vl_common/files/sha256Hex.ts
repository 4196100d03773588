import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex } from '@noble/hashes/utils.js';
import { MOST_AT_ONCE, readInParts } from '../../platform/readInParts.ts';

/** The browser's own function is ten times as fast, but takes only whole files. */
export async function sha256Hex(file: Blob): Promise<string> {
  if (file.size <= MOST_AT_ONCE)
    return bytesToHex(
      new Uint8Array(await crypto.subtle.digest('SHA-256', await file.arrayBuffer())),
    );
  const hash = sha256.create();
  for await (const part of readInParts(file)) hash.update(part);
  return bytesToHex(hash.digest());
}
