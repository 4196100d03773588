/*
 * Times reading a large file from storage, encrypting it on the algorithm thread and writing the
 * result back, against a worker that encrypts the same stored file with bare calls.
 */
import type { Host } from '../src/app/Host.ts';
import { generate64RandomHexChars } from '../src/nostr/Keychain.ts';
import { WorkerThread } from '../src/platform/threads/WorkerThread.ts';
import type { BareFiles } from './bareFilesWorker.ts';
import { ratio } from './timing.ts';

const MEGABYTE = 2 ** 20;

/** Locks a file, as a long video is locked before it is sent. */
export async function lockFile({ files, threads }: Host): Promise<string[]> {
  const start = () =>
    new Worker(new URL('./bareFilesWorker.ts', import.meta.url), { type: 'module' });
  const bare = new WorkerThread<BareFiles>(start).tasks;
  const key = generate64RandomHexChars();
  // Half of the 64 digits remain, 32 hex digits or 16 bytes.
  const nonce = generate64RandomHexChars().slice(32);
  // The blob repeats one array of 2 ** 20 bytes 100 times, 104,857,600 bytes in all, without a
  // separate array for each part.
  await files.write('video', new Blob(Array(100).fill(new Uint8Array(MEGABYTE))));
  const locking = await ratio(
    async () => {
      const video = await files.read('video');
      await files.write('locked', await threads.runAlgorithmTask.encryptFile(video, key, nonce));
    },
    () => bare.encrypt('video', 'bare'),
  );
  for (const file of ['video', 'locked', 'bare']) await files.remove(file);
  return [`lock a file of 100 MB: ${locking.toFixed(2)} × as long as the browser's cipher alone`];
}
