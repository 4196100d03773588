/*
 * Encrypts a file with a fresh key and nonce, uploads the result and returns the address with
 * both, as a receiver needs all three.
 */
import type { ChatCoreManager } from '../../src/chatcore/ChatCoreManager.ts';
import { generate64RandomHexChars } from '../../src/nostr/Keychain.ts';
import type { VLApp } from '../../src/vl_common/VLApp.ts';

/** Locks and uploads a file as a friend's app does. */
export async function uploadLocked({ client }: VLApp, core: ChatCoreManager, file: Blob) {
  const decryptKey = generate64RandomHexChars();
  // Half of the 64 hex characters remain: 32, or 16 bytes.
  const decryptNonce = generate64RandomHexChars().slice(32);
  const { encryptFile } = client.host.threads.runAlgorithmTask;
  const locked = await encryptFile(file, decryptKey, decryptNonce);
  const url = await client.filesOf(core).uploads.uploadFile(new File([locked], '1'), 'image');
  return { url, decryptKey, decryptNonce };
}
