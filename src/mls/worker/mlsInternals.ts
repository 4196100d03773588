/**
 * What the engine needs from the inner modules of `ts-mls`. The library promises nothing about them: a new version may move
 * or change each, and then this is the file to mend. `deriveTreeSecret`, `optionalEncoder`, `varLenDataEncoder`
 * and `nodeEncoder` are only for tests, which compare with the library, and forge trees that it would not make.
 */
// biome-ignore-all lint/style/noRestrictedImports: all other files import these modules from here
export { defaultClientConfig } from 'ts-mls/clientConfig.js';
export { optionalEncoder } from 'ts-mls/codec/optional.js';
export { encode } from 'ts-mls/codec/tlsEncoder.js';
export { varLenDataEncoder } from 'ts-mls/codec/variableLength.js';
export { deriveTreeSecret } from 'ts-mls/crypto/kdf.js';
export { makeKeyPackageRef, verifyKeyPackage } from 'ts-mls/keyPackage.js';
export { verifyLeafNodeSignatureKeyPackage } from 'ts-mls/leafNode.js';
export { unprotectPrivateMessage } from 'ts-mls/messageProtection.js';
export { decryptSenderData } from 'ts-mls/privateMessage.js';
export { decodeRatchetTree, nodeEncoder, ratchetTreeEncoder } from 'ts-mls/ratchetTree.js';
export {
  consumeRatchet,
  decodeSecretTree,
  type SecretTree,
  secretTreeEncoder,
} from 'ts-mls/secretTree.js';
export { decryptGroupInfo, decryptGroupSecrets } from 'ts-mls/welcome.js';
