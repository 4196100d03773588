import type { MlsEngine } from '../MlsEngine.ts';
import type { EngineParts } from './EngineParts.ts';
import { ownerOf } from './members.ts';
import { findInvited } from './openWelcome.ts';

/** Texts that clients compare before they invite somebody. */
const CIPHERSUITE_NUMBER = '1';
const EXTENSIONS = 'RequiredCapabilities,LastResort,RatchetTree,Unknown(62190)';

export function keyPackageOperations({ keyPackages }: EngineParts) {
  return {
    async createKeyPackageForEvent(publicKey, relays, client, secondsValid) {
      const tags = [
        ['mls_protocol_version', '1.0'],
        ['mls_ciphersuite', CIPHERSUITE_NUMBER],
        ['mls_extensions', EXTENSIONS],
        ['relays', ...relays],
        ['client', client],
      ];
      return { encoded_key_package: await keyPackages.create(publicKey, secondsValid), tags };
    },

    async getKeyPackageFromStorage(encodedKeyPackage) {
      const reference = await keyPackages.reference(await keyPackages.check(encodedKeyPackage));
      return { found: (await keyPackages.find(reference)) !== undefined };
    },

    async getKeyPackageOwner(encodedKeyPackage) {
      const { leafNode } = await keyPackages.check(encodedKeyPackage);
      return { member_pubkey: ownerOf(leafNode) };
    },

    async getCiphersuite() {
      return { ciphersuite: CIPHERSUITE_NUMBER };
    },

    async getExtensions() {
      return { extensions: EXTENSIONS };
    },

    async findEncodedKeypackageFromWelcomeEvent(encodedKeyPackages, welcomeEvent) {
      const index = await findInvited(welcomeEvent, encodedKeyPackages, keyPackages);
      return index < 0 ? { found: false } : { found: true, matched_index: index };
    },
  } satisfies Partial<MlsEngine>;
}
