/** How files are locked before they go to a server. Keys and nonces are hexadecimal, as messages carry them. */
import { ctr, gcm } from '@noble/ciphers/aes.js';
import { hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import { Failure } from '../../../platform/Failure.ts';
import { MOST_AT_ONCE, readInParts } from '../../../platform/readInParts.ts';
import { BLOCK, nonceOf, PartCipher } from './PartCipher.ts';

/** AES-GCM: as long as the file, and 16 bytes that tell whether it is whole. */
export async function encryptFile(file: Blob, key: string, nonce = ''): Promise<Blob> {
  const secret = hexToBytes(key);
  const iv = nonceOf(nonce);
  if (!goesInParts(file, secret)) return new Blob([await aesGcm('encrypt', secret, iv, file)]);
  const { changed, proof } = await changeInParts('encrypt', file, secret, iv);
  return new Blob([...changed, proof]);
}

/** Fails with a `FalseFileError` if the file is not whole or not the right one, or the key is wrong. */
export async function decryptFile(file: Blob, key: string, nonce = ''): Promise<Blob> {
  const secret = hexToBytes(key);
  // Some clients use the letters of the nonce as its bytes. Older ones have no nonce, and another mode.
  const decryptOtherwise = () =>
    nonce ? decrypt(file, secret, utf8ToBytes(nonce)) : decryptOldFile(file, secret);
  try {
    return await decrypt(file, secret, nonceOf(nonce)).catch(decryptOtherwise);
  } catch (cause) {
    throw new Failure('FalseFileError', 'This is not the file that was locked', { cause });
  }
}

type Bytes = Uint8Array<ArrayBuffer>;
type Direction = 'encrypt' | 'decrypt';

function goesInParts(file: Blob, key: Uint8Array): boolean {
  return file.size > MOST_AT_ONCE && !isRefused(key);
}

/** Opens large files bit by bit, also those that turn out to be false. */
async function decrypt(file: Blob, key: Uint8Array, nonce: Uint8Array): Promise<Blob> {
  if (!goesInParts(file, key)) return new Blob([await aesGcm('decrypt', key, nonce, file)]);
  const { changed, proof } = await changeInParts('decrypt', file.slice(0, -BLOCK), key, nonce);
  const sent = new Uint8Array(await file.slice(-BLOCK).arrayBuffer());
  if (proof.some((byte, i) => byte !== sent[i])) throw new Error('The proof is another one');
  return new Blob(changed);
}

/** Locks or unlocks a file, and returns it with the proof of the locked one. */
async function changeInParts(direction: Direction, file: Blob, key: Uint8Array, nonce: Uint8Array) {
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
  file: Blob,
): Promise<Bytes> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  if (isRefused(key)) return Uint8Array.from(gcm(key, iv)[direction](bytes));
  const imported = await crypto.subtle.importKey('raw', Uint8Array.from(key), 'AES-GCM', false, [
    direction,
  ]);
  const parameters = { name: 'AES-GCM', iv: Uint8Array.from(iv) };
  return new Uint8Array(await crypto.subtle[direction](parameters, imported, bytes));
}

/** Counter mode, padded to whole blocks. */
async function decryptOldFile(file: Blob, key: Uint8Array): Promise<Blob> {
  const parts: Blob[] = [];
  let position = 0;
  for await (const part of readInParts(file)) {
    parts.push(new Blob([await aesCtr(key, position / BLOCK, part)]));
    position += part.length;
  }
  const padded = new Blob(parts);
  const last = new Uint8Array(await padded.slice(-BLOCK).arrayBuffer());
  const padding = last.at(-1) ?? 0;
  const isWhole = padding > 0 && padding <= BLOCK && padded.size % BLOCK === 0;
  if (!isWhole || last.subarray(-padding).some((byte) => byte !== padding))
    throw new Error('The file cannot be read with this key');
  return padded.slice(0, -padding);
}

/** `block` tells how many there are before these bytes. */
async function aesCtr(key: Uint8Array, block: number, bytes: Bytes): Promise<Bytes> {
  const counter = new Uint8Array(BLOCK);
  new DataView(counter.buffer).setUint32(12, block);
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
