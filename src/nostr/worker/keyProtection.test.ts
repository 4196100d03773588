import { createCipheriv, scryptSync } from 'node:crypto';
import { expect, test } from 'vitest';
import { generate64RandomHexChars } from '../Keychain.ts';
import { decryptPrivateKey, encryptPrivateKey } from './keyProtection.ts';

test('a stored key is what another implementation makes of it', () => {
  const privateKey = generate64RandomHexChars();
  const key = scryptSync('pässword', 'saltvq3m9r', 32, { N: 16_384, r: 8, p: 1 });
  const cipher = createCipheriv('aes-256-ecb', key, null).setAutoPadding(false);
  const stored = cipher.update(privateKey, 'hex', 'hex') + cipher.final('hex');

  expect(encryptPrivateKey(privateKey, 'pässword')).toBe(stored);
  expect(decryptPrivateKey(stored, 'pässword')).toBe(privateKey);
  expect(decryptPrivateKey(stored, 'password')).not.toBe(privateKey);
  expect(() => encryptPrivateKey('ab'.repeat(20), 'pässword')).toThrow();
});
