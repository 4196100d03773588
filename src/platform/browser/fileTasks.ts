import { DiskFullError } from '../SqlStore.ts';
import type { SyncFile } from '../sqlite/sparingFiles.ts';
import { named } from '../sqlite/sqliteErrors.ts';
import { folderAt, split } from './filePlaces.ts';

/** Only workers have these, so the types of a page lack them. */
declare global {
  interface FileSystemFileHandle {
    createSyncAccessHandle(): Promise<SyncFile>;
    move(folder: FileSystemDirectoryHandle, name: string): Promise<void>;
  }
}

const DRAFTS = 'drafts';
/** In bytes. Between two parts the worker's other callers get their turn. */
const PART = 2 ** 22;

export type FileTasks = ReturnType<typeof fileTasks>;

/** For a worker: before version 26 Safari lets nobody else write files. */
export function fileTasks() {
  let isTidy: Promise<void> | undefined;

  return {
    /** Writes a draft first: the file appears at its place only when it is complete. */
    async writeFile(path: string, content: Blob): Promise<void> {
      const [folders, name] = split(path);
      const draftName = crypto.randomUUID();
      isTidy ??= forgetDrafts();
      await isTidy;
      try {
        const folder = await folderAt(folders, { create: true });
        const drafts = await folderAt([DRAFTS], { create: true });
        const draft = await drafts.getFileHandle(draftName, { create: true });
        await fill(draft, content);
        await draft.move(folder, name);
      } catch (error) {
        await remove([DRAFTS], draftName);
        throw named(error);
      }
    },
  };
}

/** Deletes drafts that were left when the app ended while it wrote. */
function forgetDrafts(): Promise<void> {
  return remove([], DRAFTS);
}

/** Failures are ignored: a draft that stays does no harm. */
async function remove(folders: string[], name: string): Promise<void> {
  const folder = await folderAt(folders).catch(() => undefined);
  await folder?.removeEntry(name, { recursive: true }).catch(() => {});
}

async function fill(draft: FileSystemFileHandle, content: Blob): Promise<void> {
  const file = await draft.createSyncAccessHandle();
  try {
    for (let at = 0; at < content.size; at += PART) {
      const part = await content.slice(at, at + PART).arrayBuffer();
      if (file.write(new Uint8Array(part), { at }) < part.byteLength) throw new DiskFullError();
    }
    file.flush();
  } finally {
    file.close();
  }
}
