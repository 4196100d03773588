/**
 * Version 2 of encrypted payloads: https://github.com/nostr-protocol/nips/blob/master/44.md
 * Texts have up to 65,535 bytes, as published. Raw bytes may be more: then the padding begins with a longer length.
 */
import { chacha20 } from '@noble/ciphers/chacha.js';
import { equalBytes } from '@noble/ciphers/utils.js';
import { expand, extract } from '@noble/hashes/hkdf.js';
import { hmac } from '@noble/hashes/hmac.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { concatBytes, randomBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import { base64 } from '@scure/base';
import { messageOf } from '../../platform/messageOf.ts';
import { decodeText } from './decodeText.ts';

const VERSION = 2;
const NONCE_LENGTH = 32;
const MAC_LENGTH = 32;
const SHORTEST_DATA = 99;
const SHORTEST_PAYLOAD = 132;
const LONGEST_PAYLOAD = 87_472;
const LONGEST_TEXT = 65_535;
const CHARACTERS_OF_START = 64;

export function encrypt(text: string, conversationKey: Uint8Array, nonce?: Uint8Array): string {
  const bytes = utf8ToBytes(text);
  if (bytes.length < 1 || bytes.length > LONGEST_TEXT) {
    throw new Error('Invalid plaintext size: must be between 1 and 65535 bytes');
  }
  return encryptBytes(bytes, conversationKey, nonce);
}

export function decrypt(payload: string, conversationKey: Uint8Array): string {
  if (payload.length < SHORTEST_PAYLOAD || payload.length > LONGEST_PAYLOAD) {
    throw new Error(`Invalid payload length: ${payload.length}`);
  }
  return decodeText(decryptBytes(payload, conversationKey));
}

export function encryptBytes(
  bytes: Uint8Array,
  conversationKey: Uint8Array,
  nonce: Uint8Array = randomBytes(NONCE_LENGTH),
): string {
  const keys = getMessageKeys(conversationKey, nonce);
  const ciphertext = chacha20(keys.chachaKey, keys.chachaNonce, pad(bytes));
  const mac = hmac(sha256, keys.hmacKey, concatBytes(nonce, ciphertext));
  return base64.encode(concatBytes(Uint8Array.of(VERSION), nonce, ciphertext, mac));
}

export function decryptBytes(payload: string, conversationKey: Uint8Array): Uint8Array {
  const { nonce, ciphertext, mac } = decodePayload(payload);
  const keys = getMessageKeys(conversationKey, nonce);
  if (!equalBytes(mac, hmac(sha256, keys.hmacKey, concatBytes(nonce, ciphertext)))) {
    throw new Error('Invalid MAC');
  }
  return unpad(chacha20(keys.chachaKey, keys.chachaNonce, ciphertext));
}

/**
 * Returns the first bytes of what `decryptBytes` would return. They are not checked, but show quickly whether the key
 * can be the right one, even for a long payload.
 */
export function decryptStart(payload: string, conversationKey: Uint8Array): Uint8Array {
  const data = decodeBase64(payload.slice(0, CHARACTERS_OF_START));
  const { chachaKey, chachaNonce } = getMessageKeys(
    conversationKey,
    data.subarray(1, 1 + NONCE_LENGTH),
  );
  const start = chacha20(chachaKey, chachaNonce, data.subarray(1 + NONCE_LENGTH));
  return start.subarray(startOfText(start));
}

/** `sharedSecret` is what the keys of both sides have in common, not hashed. */
export function getConversationKey(sharedSecret: Uint8Array): Uint8Array {
  return extract(sha256, sharedSecret, utf8ToBytes('nip44-v2'));
}

export function getMessageKeys(conversationKey: Uint8Array, nonce: Uint8Array) {
  const keys = expand(sha256, conversationKey, nonce, 76);
  return {
    chachaKey: keys.subarray(0, 32),
    chachaNonce: keys.subarray(32, 44),
    hmacKey: keys.subarray(44),
  };
}

export function calcPaddedLen(length: number): number {
  if (length <= 32) return 32;
  const nextPower = 2 ** (32 - Math.clz32(length - 1));
  const chunk = nextPower <= 256 ? 32 : nextPower / 8;
  return chunk * Math.ceil(length / chunk);
}

function decodePayload(payload: string) {
  if (payload.startsWith('#')) throw new Error('Unknown encryption version');
  const data = decodeBase64(payload);
  if (data.length < SHORTEST_DATA) throw new Error(`Invalid data length: ${data.length}`);
  if (data[0] !== VERSION) throw new Error(`Unknown encryption version ${data[0]}`);
  return {
    nonce: data.subarray(1, 1 + NONCE_LENGTH),
    ciphertext: data.subarray(1 + NONCE_LENGTH, -MAC_LENGTH),
    mac: data.subarray(-MAC_LENGTH),
  };
}

function decodeBase64(text: string): Uint8Array {
  try {
    return base64.decode(text);
  } catch (error) {
    throw new Error(`Invalid base64: ${messageOf(error)}`);
  }
}

function pad(bytes: Uint8Array): Uint8Array {
  const prefix = lengthPrefix(bytes.length);
  const padded = new Uint8Array(prefix.length + calcPaddedLen(bytes.length));
  padded.set(prefix);
  padded.set(bytes, prefix.length);
  return padded;
}

function unpad(padded: Uint8Array): Uint8Array {
  const view = new DataView(padded.buffer, padded.byteOffset);
  const start = startOfText(padded);
  const isLong = start > 2;
  const length = isLong ? view.getUint32(2) : view.getUint16(0);
  const isRightForm = isLong === length > LONGEST_TEXT;
  if (!isRightForm || padded.length !== start + calcPaddedLen(length)) {
    throw new Error('Invalid padding');
  }
  return padded.slice(start, start + length);
}

/** Behind the length, which is longer for a long text. */
function startOfText(padded: Uint8Array): number {
  return padded[0] || padded[1] ? 2 : 6;
}

function lengthPrefix(length: number): Uint8Array {
  const isLong = length > LONGEST_TEXT;
  const prefix = new DataView(new ArrayBuffer(isLong ? 6 : 2));
  if (isLong) prefix.setUint32(2, length);
  else prefix.setUint16(0, length);
  return new Uint8Array(prefix.buffer);
}
