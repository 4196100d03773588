/** How files are locked before they go to a server. Keys and nonces are hexadecimal, as messages carry them. */
import { ctr, gcm } from '@noble/ciphers/aes.js';
import { hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import { Failure } from '../../../platform/Failure.ts';

const BLOCK = 16;

/** AES-GCM: as long as the file, and 16 bytes that tell whether it is whole. */
export async function encryptFile(file: Blob, key: string, nonce = ''): Promise<Blob> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  const iv = nonce ? hexToBytes(nonce) : new Uint8Array(BLOCK);
  return new Blob([await aesGcm('encrypt', hexToBytes(key), iv, bytes)]);
}

/** Fails with a `FalseFileError` if the file is not whole or not the right one, or the key is wrong. */
export async function decryptFile(file: Blob, key: string, nonce = ''): Promise<Blob> {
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

async function aesGcm(
  direction: 'encrypt' | 'decrypt',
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
