import { ctr, gcm } from '@noble/ciphers/aes.js';
import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js';
import { expect, test } from 'vitest';
import { decryptFile, encryptFile } from './fileEncryption.ts';

const NONCE = '0123456789abcdef0123456789abcdef';
const text = 'A photo of Ann, in no way short';
const plain = new TextEncoder().encode(text);

test.each([32, 48, 64])('a file comes back with a key of %i digits', async (digits) => {
  const key = 'a1'.repeat(digits / 2);
  const locked = await encryptFile(new Blob([text]), key, NONCE);
  expect(locked.size).toBe(text.length + 16);
  expect(await locked.text()).not.toContain('Ann');
  expect(await (await decryptFile(locked, key, NONCE)).text()).toBe(text);
  const damaged = new Uint8Array(await locked.arrayBuffer());
  damaged[3] = (damaged[3] ?? 0) ^ 1;
  await expect(decryptFile(new Blob([damaged]), key, NONCE)).rejects.toThrow();
  await expect(decryptFile(locked, `b${key.slice(1)}`, NONCE)).rejects.toThrow();
});

// Test case 6 of the GCM specification: its nonce is longer than the usual 12 bytes, as ours is.
test('the cipher is the published one', async () => {
  const key = 'feffe9928665731c6d6a8f9467308308';
  const nonce =
    '9313225df88406e555909c5aff5269aa6a7a9538534f7da1e4c303d2a318a728' +
    'c3c0c95156809539fcf0e2429a6b525416aedbf5a0de6a57a637b39b';
  const file =
    'd9313225f88406e5a55909c5aff5269a86a7a9531534f7da2e4c303d8a318a72' +
    '1c3c0c95956809532fcf0e2449a6b525b16aedf5aa0de657ba637b39';
  const locked = await encryptFile(new Blob([Uint8Array.from(hexToBytes(file))]), key, nonce);
  expect(bytesToHex(new Uint8Array(await locked.slice(0, -16).arrayBuffer()))).toBe(
    '8ce24998625615b603a033aca13fb894be9112a5c3a211a8ba262a3cca7e2ca7' +
      '01e4a9a4fba43c90ccdcb281d48c7c6fd62875d2aca417034c34aee5',
  );
});

test('what other clients have locked can be read, too', async () => {
  const key = 'c3'.repeat(32);
  const read = async (bytes: Uint8Array<ArrayBuffer>, nonce?: string) =>
    (await decryptFile(new Blob([bytes]), key, nonce)).text();
  const withLetters = gcm(hexToBytes(key), new TextEncoder().encode(NONCE)).encrypt(plain);
  expect(await read(Uint8Array.from(withLetters), NONCE)).toBe(text);
  const padding = 16 - (plain.length % 16);
  const padded = Uint8Array.from([...plain, ...Array(padding).fill(padding)]);
  const old = ctr(hexToBytes(key), new Uint8Array(16)).encrypt(padded);
  expect(await read(Uint8Array.from(old))).toBe(text);
  expect(
    await read(new Uint8Array(await (await encryptFile(new Blob([text]), key)).arrayBuffer())),
  ).toBe(text);
});
