import { offer } from '../src/platform/threads/remote.ts';

/** The least that locking a file takes: read it, one call of the browser's cipher, write it. */
const tasks = {
  async encrypt(from: string, to: string): Promise<void> {
    const folder = await navigator.storage.getDirectory();
    const file = await (await folder.getFileHandle(from)).getFile();
    const name = 'AES-GCM';
    const key = await crypto.subtle.generateKey({ name, length: 256 }, false, ['encrypt']);
    const iv = crypto.getRandomValues(new Uint8Array(16));
    const locked = await crypto.subtle.encrypt({ name, iv }, key, await file.arrayBuffer());
    const target = await folder.getFileHandle(to, { create: true });
    const writable = await target.createWritable();
    await writable.write(locked);
    await writable.close();
  },
};

export type BareFiles = typeof tasks;

offer(tasks);
