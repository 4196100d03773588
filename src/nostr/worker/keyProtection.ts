/** How private keys are stored: under a key that is derived from a password. All in hexadecimal. */
import { ecb } from '@noble/ciphers/aes.js';
import { scrypt } from '@noble/hashes/scrypt.js';
import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js';

/** Stored keys depend on it. Each of them has a random password of its own. */
const SALT = 'saltvq3m9r';

export function encryptPrivateKey(privateKey: string, password: string): string {
  return bytesToHex(cipherOf(password).encrypt(hexToBytes(privateKey)));
}

export function decryptPrivateKey(encrypted: string, password: string): string {
  return bytesToHex(cipherOf(password).decrypt(hexToBytes(encrypted)));
}

function cipherOf(password: string) {
  const key = scrypt(password, SALT, { N: 16_384, r: 8, p: 1, dkLen: 32 });
  return ecb(key, { disablePadding: true });
}
