import { xchacha20 } from '@noble/ciphers/chacha.js';
import { bytesToHex, concatBytes, hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import { base64 } from '@scure/base';
import { nip04 } from 'nostr-tools';
import { expect, test } from 'vitest';
import vectors from '../vectors/nip44.json' with { type: 'json' };
import { Nip4 } from './Nip4.ts';
import { Nip44 } from './Nip44.ts';
import * as Nip44v2 from './Nip44v2.ts';
import { getPublicKey, shareSecret } from './secp256k1.ts';

const { valid, invalid } = vectors.v2;
const [ann, bob] = ['1', '2'].map((digit) => {
  const privateKey = digit.padStart(64, '0');
  return { privateKey, publicKey: getPublicKey(privateKey) };
}) as [Person, Person];

interface Person {
  privateKey: string;
  publicKey: string;
}

test('derives the published NIP-44 keys', () => {
  for (const { sec1, pub2, conversation_key } of valid.get_conversation_key) {
    const conversationKey = Nip44v2.getConversationKey(shareSecret(sec1, pub2));
    expect(bytesToHex(conversationKey)).toBe(conversation_key);
  }
  const { conversation_key, keys } = valid.get_message_keys;
  for (const { nonce, ...expected } of keys) {
    const found = Nip44v2.getMessageKeys(hexToBytes(conversation_key), hexToBytes(nonce));
    expect(Object.values(found).map(bytesToHex)).toEqual(Object.values(expected));
  }
});

test('writes and reads the published NIP-44 payloads', () => {
  for (const { sec1, sec2, nonce, plaintext, payload } of valid.encrypt_decrypt) {
    const conversationKey = Nip44v2.getConversationKey(shareSecret(sec1, getPublicKey(sec2)));
    expect(Nip44v2.encrypt(plaintext, conversationKey, hexToBytes(nonce))).toBe(payload);
    expect(Nip44.decrypt(payload, getPublicKey(sec1), sec2)).toBe(plaintext);
  }
  for (const [length = 0, padded] of valid.calc_padded_len) {
    expect(Nip44v2.calcPaddedLen(length)).toBe(padded);
  }
});

test('refuses what the standard refuses', () => {
  for (const { sec1, pub2 } of invalid.get_conversation_key) {
    expect(() => shareSecret(sec1, pub2)).toThrow();
  }
  for (const { conversation_key, payload } of invalid.decrypt) {
    expect(() => Nip44v2.decrypt(payload, hexToBytes(conversation_key))).toThrow();
  }
  const key = new Uint8Array(32);
  for (const length of invalid.encrypt_msg_lengths) {
    expect(() => Nip44v2.encrypt('x'.repeat(length), key)).toThrow('Invalid plaintext size');
  }
  for (const length of [...invalid.decrypt_msg_lengths, 87_473]) {
    expect(() => Nip44v2.decrypt('x'.repeat(length), key)).toThrow('Invalid payload length');
  }
});

test('bytes may be longer than texts', () => {
  const key = new Uint8Array(32);
  for (const length of [65_535, 65_536]) {
    const bytes = new Uint8Array(length).fill(7);
    const decrypted = Nip44v2.decryptBytes(Nip44v2.encryptBytes(bytes, key), key);
    expect(bytesToHex(decrypted)).toBe(bytesToHex(bytes));
  }
});

test('reads version 1', () => {
  const [key, nonce] = [
    Nip44.shareSecret(ann.privateKey, bob.publicKey),
    new Uint8Array(24).fill(255),
  ];
  const ciphertext = xchacha20(key, nonce, utf8ToBytes('Grüße'));
  const payload = base64.encode(concatBytes(Uint8Array.of(1), nonce, ciphertext));
  expect(Nip44.decrypt(payload, ann.publicKey, bob.privateKey)).toBe('Grüße');
});

test('other clients understand NIP-04 payloads, and the other way round', () => {
  for (const text of ['', 'Grüße', 'x'.repeat(16)]) {
    const written = Nip4.encrypt(text, bob.publicKey, ann.privateKey);
    expect(nip04.decrypt(bob.privateKey, ann.publicKey, written)).toBe(text);
    const received = nip04.encrypt(ann.privateKey, bob.publicKey, text);
    expect(Nip4.decrypt(received, ann.publicKey, bob.privateKey)).toBe(text);
  }
});

test('what cannot be decrypted is unreadable', () => {
  const nip44 = Nip44.encrypt('secret', bob.publicKey, ann.privateKey);
  for (const payload of ['', '?', 'AQ==', nip44.slice(0, -4), `${nip44.slice(0, -2)}A=`]) {
    const decrypt = () => Nip44.decrypt(payload, ann.publicKey, bob.privateKey);
    expect(decrypt).toThrow(expect.objectContaining({ name: 'Unreadable' }));
  }
  const [ciphertext, iv] = Nip4.encrypt('secret', bob.publicKey, ann.privateKey).split('?iv=');
  for (const payload of ['', `${ciphertext}`, `?iv=${iv}`, `${ciphertext}?iv=`, `AAAA?iv=${iv}`]) {
    const decrypt = () => Nip4.decrypt(payload, ann.publicKey, bob.privateKey);
    expect(decrypt).toThrow(expect.objectContaining({ name: 'Unreadable' }));
  }
});
