import { named } from './sqliteErrors.ts';

/** What stands before the content of each file. */
const NAME_SIZE = 4096;
/** In milliseconds. */
const LONGEST_HOLD = 3000;
const PAUSE = 50;
/** What Chromium and Safari say of a file that another page has open. */
const HELD = ['NoModificationAllowedError', 'InvalidStateError'];

/** The types of a page lack it: only workers have it. */
export interface SyncFile {
  close(): void;
  flush(): void;
  getSize(): number;
  read(content: Uint8Array, place: { at: number }): number;
  truncate(size: number): void;
  write(content: Uint8Array, place: { at: number }): number;
}
type OpenFile = (this: FileSystemFileHandle) => Promise<SyncFile>;
declare const FileSystemFileHandle: { prototype: { createSyncAccessHandle: OpenFile } };

/**
 * While it opens the pool, the library does four things that harm people:
 * - It makes a file to see how old the browser is. On a full device that fails, and nobody could read their messages.
 * - When a single file cannot be opened, it removes all databases.
 * - When it misreads the name of a file, it empties the file.
 * - When it gives up, it leaves files open, and every later try finds them in use.
 */
export async function sparingFiles<Result>(open: () => Promise<Result>): Promise<Result> {
  const { getFileHandle, removeEntry } = FileSystemDirectoryHandle.prototype;
  const { createSyncAccessHandle } = FileSystemFileHandle.prototype;
  const newBrowser = { createSyncAccessHandle: async () => ({ close: () => {} }) };
  const opening: Promise<SyncFile>[] = [];
  Object.assign(FileSystemDirectoryHandle.prototype, {
    removeEntry: async () => {},
    getFileHandle(this: FileSystemDirectoryHandle, name: string, options: object) {
      const isToLook = name.startsWith('.opfs-sahpool-sync-check-');
      return isToLook ? newBrowser : getFileHandle.call(this, name, options);
    },
  });
  FileSystemFileHandle.prototype.createSyncAccessHandle = function () {
    const file = onceFree(() => createSyncAccessHandle.call(this)).then(protect);
    opening.push(file);
    return file;
  };
  try {
    const result = await open();
    for (const file of await Promise.all(opening)) unprotect(file);
    return result;
  } catch (error) {
    for (const file of await Promise.allSettled(opening)) {
      if (file.status === 'fulfilled') file.value.close();
    }
    throw named(error);
  } finally {
    Object.assign(FileSystemDirectoryHandle.prototype, { getFileHandle, removeEntry });
    FileSystemFileHandle.prototype.createSyncAccessHandle = createSyncAccessHandle;
  }
}

/** A page that was just left or reloaded may hold a file a moment longer than its lock. */
async function onceFree(open: () => Promise<SyncFile>): Promise<SyncFile> {
  const end = performance.now() + LONGEST_HOLD;
  for (;;) {
    try {
      return await open();
    } catch (error) {
      const isHeld = error instanceof DOMException && HELD.includes(error.name);
      if (!isHeld || performance.now() > end) throw error;
      await new Promise((resolve) => setTimeout(resolve, PAUSE));
    }
  }
}

function protect(file: SyncFile): SyncFile {
  const { truncate, write } = file;
  return Object.assign(file, {
    truncate(size: number) {
      refuseDatabase(file);
      truncate.call(file, size);
    },
    write(content: Uint8Array, place: { at: number }) {
      refuseDatabase(file);
      return write.call(file, content, place);
    },
  });
}

function unprotect(file: Partial<SyncFile>): void {
  delete file.truncate;
  delete file.write;
}

/** The file of a database begins with "/" and its name, which the library clears first when it removes one. */
function refuseDatabase(file: SyncFile): void {
  const start = new TextEncoder().encode('/');
  file.read(start, { at: 0 }); // when nothing comes, it may well be one
  if (new TextDecoder().decode(start) === '/' && file.getSize() > NAME_SIZE)
    throw new Error('A database on this device cannot be read.');
}
