/** Locks the files of messages before they are uploaded. The members of the chat get the key, and servers never do. */
import type { ThreadPoolManager } from '../../chatcore/common/thread/ThreadPoolManager.ts';
import { generate64RandomHexChars } from '../../nostr/Keychain.ts';
import { Failure } from '../../platform/Failure.ts';
import type { CircleFiles } from './CircleFiles.ts';
import type { FileType } from './FileType.ts';
import { UploadManager } from './UploadManager.ts';

export interface LockedFile {
  /** The file's name on this device, until it has a link. */
  fileId: string;
  encrypted: string;
  encryptedNonce: string;
}

/** Returns a new name and key, for one file only. */
export function newLock(): LockedFile {
  return {
    fileId: crypto.randomUUID(),
    encrypted: generate64RandomHexChars(),
    encryptedNonce: generate64RandomHexChars().slice(32),
  };
}

/** Locks a file and stores it. When this resolves it is on the disk: a note to oneself has no other copy. */
export async function keepLocked(
  file: Blob,
  { imageCache }: CircleFiles,
  { runAlgorithmTask }: ThreadPoolManager,
  lock = newLock(),
): Promise<LockedFile> {
  const { fileId, encrypted, encryptedNonce } = lock;
  const locked = await runAlgorithmTask.encryptFile(file, encrypted, encryptedNonce);
  await imageCache.keepFile(fileId, locked);
  return lock;
}

/** Returns what `keepLocked` has stored. */
export async function openLocked(
  { fileId, encrypted, encryptedNonce }: LockedFile,
  files: CircleFiles,
  { runAlgorithmTask }: ThreadPoolManager,
): Promise<Blob> {
  return runAlgorithmTask.decryptFile(await find(fileId, files), encrypted, encryptedNonce);
}

/** Returns the link under which others find the file. */
export async function uploadLocked(
  fileId: string,
  type: FileType,
  files: CircleFiles,
): Promise<string> {
  const locked = await find(fileId, files);
  // Some servers change what they take for a picture, and then it could not be unlocked.
  const file = new File([locked], crypto.randomUUID(), { type: 'application/octet-stream' });
  return UploadManager.uploadFile(files, { fileId, file, type });
}

/** Stores the file under its link, too, which is all that its message names from then on. */
export async function linkLocked(
  fileId: string,
  link: string,
  { imageCache }: CircleFiles,
): Promise<void> {
  const locked = await imageCache.getCacheFile(fileId);
  if (locked) await imageCache.putFile(link, locked);
}

async function find(fileId: string, { imageCache }: CircleFiles): Promise<Blob> {
  const locked = await imageCache.getCacheFile(fileId);
  if (!locked) throw new Failure('LostFileError', 'The file is not on this device any more');
  return locked;
}
