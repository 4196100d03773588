/** The cryptography of all groups: https://www.rfc-editor.org/rfc/rfc9420 */
import { gcm } from '@noble/ciphers/aes.js';
import { expand, extract } from '@noble/hashes/hkdf.js';
import { sha256 } from '@noble/hashes/sha2.js';
import {
  type CiphersuiteImpl,
  type ClientConfig,
  getCiphersuiteFromName,
  getCiphersuiteImpl,
} from 'ts-mls';
import { defaultClientConfig } from './mlsInternals.ts';

export const CIPHERSUITE = 'MLS_128_DHKEMX25519_AES128GCM_SHA256_Ed25519';

export async function loadSuite(): Promise<CiphersuiteImpl> {
  const suite = await getCiphersuiteImpl(getCiphersuiteFromName(CIPHERSUITE));
  return { ...suite, kdf, hpke: { ...suite.hpke, ...aead } };
}

// These take the place of the library's own functions, which go to another thread and back sixteen times for each
// message.

const aead: Pick<CiphersuiteImpl['hpke'], 'encryptAead' | 'decryptAead'> = {
  encryptAead: async (key, nonce, data, bytes) => gcm(key, nonce, data).encrypt(bytes),
  decryptAead: async (key, nonce, data, bytes) => gcm(key, nonce, data).decrypt(bytes),
};

const kdf: CiphersuiteImpl['kdf'] = {
  size: 32,
  extract: async (salt, keyMaterial) => extract(sha256, keyMaterial, salt),
  expand: async (key, info, length) => expand(sha256, key, info, length),
};

export const clientConfig: ClientConfig = {
  ...defaultClientConfig,
  authService: {
    async validateCredential(credential) {
      return credential.credentialType === 'basic' && credential.identity.length === 32;
    },
  },
};
