/** Files of messages on their way out. Only who is in the chat gets the key; the servers never do. */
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

/** A name and a key, for one file only. */
export function newLock(): LockedFile {
  return {
    fileId: crypto.randomUUID(),
    encrypted: generate64RandomHexChars(),
    encryptedNonce: generate64RandomHexChars().slice(32),
  };
}

/** When this resolves the file is on the disk: a note to oneself has no other copy. Fails when the device is full. */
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

/** In the circle's cache: a film's first picture. `film` is its `fileId`, or its link once it has one. */
export function nameOfStill(film: string): string {
  return `${film}_varloThumbnailSnapshot`;
}

/** Gives the link under which others find the file. */
export async function uploadLocked(
  fileId: string,
  type: FileType,
  files: CircleFiles,
): Promise<string> {
  const locked = await files.imageCache.getCacheFile(fileId);
  if (!locked) throw new Failure('LostFileError', 'The file is not on this device any more');
  // No server takes it for a picture, which it might want to improve.
  const file = new File([locked], crypto.randomUUID(), { type: 'application/octet-stream' });
  return UploadManager.uploadFile(files, { fileId, file, type });
}

/** For when its message names the link: the file is here under it, too, and nobody has to download it. */
export async function linkLocked(
  fileId: string,
  link: string,
  { imageCache }: CircleFiles,
): Promise<void> {
  const locked = await imageCache.getCacheFile(fileId);
  if (locked) await imageCache.putFile(link, locked);
}
