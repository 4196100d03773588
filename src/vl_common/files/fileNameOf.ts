import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';

/** Returns a hash, since not every character of an address can stand in a file's name. */
export function fileNameOf(url: string): string {
  return bytesToHex(sha256(utf8ToBytes(url)));
}
