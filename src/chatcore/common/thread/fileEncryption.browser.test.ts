import { ctr, gcm } from '@noble/ciphers/aes.js';
import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js';
import { expect, onTestFinished, test, vi } from 'vitest';
import { decryptFile, encryptFile } from './fileEncryption.ts';

const NONCE = '0123456789abcdef0123456789abcdef';
const text = 'A photo of Ann, in no way short';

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

test.each([
  ['of whole parts', 9 * 2 ** 20, NONCE],
  ['that ends anywhere', 9 * 2 ** 20 + 5, NONCE],
  ['without a nonce', 9 * 2 ** 20 + 5, ''],
])('a film %s is locked bit by bit, as the browser locks it whole', async (_, size, nonce) => {
  const key = 'a1'.repeat(32);
  const film = new Uint8Array(size).map((_, i) => i % 251);
  const locked = await encryptFile(new Blob([film]), key, nonce);
  const name = 'AES-GCM';
  const secret = Uint8Array.from(hexToBytes(key));
  const whole = await crypto.subtle.importKey('raw', secret, name, false, ['encrypt']);
  const iv = nonce ? Uint8Array.from(hexToBytes(nonce)) : new Uint8Array(16);
  const expected = new Uint8Array(await crypto.subtle.encrypt({ name, iv }, whole, film));
  expect(areSame(await locked.bytes(), expected)).toBe(true);
  expect(areSame(await (await decryptFile(locked, key, nonce)).bytes(), film)).toBe(true);
  // A false one is read bit by bit, too: whole, it would take several times its size.
  const reading = vi.spyOn(Blob.prototype, 'arrayBuffer');
  onTestFinished(() => reading.mockRestore());
  const cut = new Blob([locked.slice(0, 2 ** 20), locked.slice(2 ** 21)]);
  await expect(decryptFile(cut, key, nonce)).rejects.toThrow('This is not the file');
  const sizes = reading.mock.contexts.map((blob) => (blob as Blob).size);
  expect(Math.max(...sizes)).toBeLessThan(size / 2);
});

/** Millions of bytes take the test's own comparison minutes. */
function areSame(some: Uint8Array, others: Uint8Array): boolean {
  return some.length === others.length && some.every((byte, i) => byte === others[i]);
}

// From Project Wycheproof. With these nonces the counter starts at 00 01 02 … 0f, and one step before its end.
test.each([
  [
    'f95fde4a751913202aeeee32a0b55753',
    '00078d109d92143fcd5df56721b884fac64ac7762cc09eea2a3c68e92a17bdb575f87bda18be564e',
    '152a65045fe674f97627427af5be22da',
  ],
  [
    'dd9d0b4a0c3d681524bffca31d907661',
    '64b19314c31af45accdf7e3c4db79f0d948ca37a8e6649e88aeffb1c598f3607007702417ea0e0bc',
    '5281efc7f13ac8e14ccf5dca7bfbfdd1',
  ],
])('the cipher is the published one with the nonce %s', async (nonce, cipherText, tag) => {
  const key = '00112233445566778899aabbccddeeff';
  const locked = await encryptFile(new Blob([new Uint8Array(40)]), key, nonce);
  expect(bytesToHex(new Uint8Array(await locked.arrayBuffer()))).toBe(cipherText + tag);
});

test.each([
  [32, text],
  [48, text],
  [64, text],
  [64, text.repeat(300_000)],
])('other clients lock files with %i digits, too', async (digits, text) => {
  const plain = new TextEncoder().encode(text);
  const key = 'c3'.repeat(digits / 2);
  const read = async (bytes: Uint8Array<ArrayBuffer>, nonce?: string) =>
    (await decryptFile(new Blob([bytes]), key, nonce)).text();
  const withLetters = gcm(hexToBytes(key), new TextEncoder().encode(NONCE)).encrypt(plain);
  expect(await read(Uint8Array.from(withLetters), NONCE)).toBe(text);
  const padding = 16 - (plain.length % 16);
  const padded = new Uint8Array(plain.length + padding).fill(padding);
  padded.set(plain);
  const old = ctr(hexToBytes(key), new Uint8Array(16)).encrypt(padded);
  expect(await read(Uint8Array.from(old))).toBe(text);
  expect(
    await read(new Uint8Array(await (await encryptFile(new Blob([text]), key)).arrayBuffer())),
  ).toBe(text);
});
