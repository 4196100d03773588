import { bytesToHex } from '@noble/hashes/utils.js';

export async function sha256Hex(file: Blob): Promise<string> {
  return bytesToHex(
    new Uint8Array(await crypto.subtle.digest('SHA-256', await file.arrayBuffer())),
  );
}
