/** How files are locked before they go to a server. Keys and nonces are hexadecimal, as messages carry them. */
import { ctr, gcm } from '@noble/ciphers/aes.js';
import { hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import { Failure } from '../../../platform/Failure.ts';
import { MOST_AT_ONCE, readInParts } from '../../../platform/readInParts.ts';
import { BLOCK, PartCipher } from './PartCipher.ts';

/** AES-GCM: as long as the file, and 16 bytes that tell whether it is whole. */
export async function encryptFile(file: Blob, key: string, nonce = ''): Promise<Blob> {
  if (goesInParts(file, key, nonce)) return encryptInParts(file, key, nonce);
  const bytes = new Uint8Array(await file.arrayBuffer());
  const iv = nonce ? hexToBytes(nonce) : new Uint8Array(BLOCK);
  return new Blob([await aesGcm('encrypt', hexToBytes(key), iv, bytes)]);
}

/** Fails with a `FalseFileError` if the file is not whole or not the right one, or the key is wrong. */
export async function decryptFile(file: Blob, key: string, nonce = ''): Promise<Blob> {
  const opened = goesInParts(file, key, nonce) && (await decryptInParts(file, key, nonce));
  if (opened) return opened;
  const bytes = new Uint8Array(await file.arrayBuffer());
  const secret = hexToBytes(key);
  const iv = nonce ? hexToBytes(nonce) : new Uint8Array(BLOCK);
  // Some clients use the letters of the nonce as its bytes. Older ones have no nonce, and another mode.
  const decryptOtherwise = () =>
    nonce ? aesGcm('decrypt', secret, utf8ToBytes(nonce), bytes) : decryptOldFile(secret, bytes);
  try {
    return new Blob([await aesGcm('decrypt', secret, iv, bytes).catch(decryptOtherwise)]);
  } catch (cause) {
    throw new Failure('FalseFileError', 'This is not the file that was locked', { cause });
  }
}

type Bytes = Uint8Array<ArrayBuffer>;
type Direction = 'encrypt' | 'decrypt';

/** Only large files, and only as this app locks them. */
function goesInParts(file: Blob, key: string, nonce: string): boolean {
  const isOurs = !isRefused(hexToBytes(key)) && (!nonce || nonce.length === 2 * BLOCK);
  return isOurs && file.size > MOST_AT_ONCE;
}

async function encryptInParts(file: Blob, key: string, nonce: string): Promise<Blob> {
  const { changed, proof } = await changeInParts('encrypt', file, key, nonce);
  return new Blob([...changed, proof]);
}

/** Returns nothing if the file is not whole or not the right one, the key is wrong, or it was locked otherwise. */
async function decryptInParts(file: Blob, key: string, nonce: string): Promise<Blob | undefined> {
  const { changed, proof } = await changeInParts('decrypt', file.slice(0, -BLOCK), key, nonce);
  const sent = new Uint8Array(await file.slice(-BLOCK).arrayBuffer());
  return proof.every((byte, i) => byte === sent[i]) ? new Blob(changed) : undefined;
}

/** Locks or unlocks a file, and returns it with the proof of the locked one. */
async function changeInParts(direction: Direction, file: Blob, key: string, nonce: string) {
  const cipher = await PartCipher.create(key, nonce);
  const changed: Blob[] = [];
  async function* lockedParts() {
    let position = 0;
    for await (const part of readInParts(file)) {
      const bytes = await cipher.change(position, part);
      changed.push(new Blob([bytes]));
      position += part.length;
      yield direction === 'encrypt' ? bytes : part;
    }
  }
  const proof = await cipher.prove(lockedParts());
  return { changed, proof };
}

async function aesGcm(
  direction: Direction,
  key: Uint8Array,
  iv: Uint8Array,
  bytes: Bytes,
): Promise<Bytes> {
  if (isRefused(key)) return Uint8Array.from(gcm(key, iv)[direction](bytes));
  const imported = await crypto.subtle.importKey('raw', Uint8Array.from(key), 'AES-GCM', false, [
    direction,
  ]);
  const parameters = { name: 'AES-GCM', iv: Uint8Array.from(iv) };
  return new Uint8Array(await crypto.subtle[direction](parameters, imported, bytes));
}

/** Counter mode, padded to whole blocks. */
async function decryptOldFile(key: Uint8Array, bytes: Bytes): Promise<Bytes> {
  const padded = await aesCtr(key, bytes);
  const padding = padded.at(-1) ?? 0;
  const isWhole = padding > 0 && padding <= BLOCK && padded.length % BLOCK === 0;
  if (!isWhole || padded.subarray(-padding).some((byte) => byte !== padding))
    throw new Error('The file cannot be read with this key');
  return padded.subarray(0, -padding);
}

async function aesCtr(key: Uint8Array, bytes: Bytes): Promise<Bytes> {
  const counter = new Uint8Array(BLOCK);
  if (isRefused(key)) return Uint8Array.from(ctr(key, counter).decrypt(bytes));
  const imported = await crypto.subtle.importKey('raw', Uint8Array.from(key), 'AES-CTR', false, [
    'decrypt',
  ]);
  const parameters = { name: 'AES-CTR', counter, length: 128 };
  return new Uint8Array(await crypto.subtle.decrypt(parameters, imported, bytes));
}

/** Browsers have no AES with keys of 192 bits. */
function isRefused(key: Uint8Array): boolean {
  return key.length === 24;
}
