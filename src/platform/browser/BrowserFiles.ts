import type { Files } from '../Files.ts';
import { DiskFullError } from '../SqlStore.ts';

/**
 * In the origin-private file system, which no other site and no other app can read. The browser does the work in a
 * process of its own, so nobody needs a worker for it.
 */
export class BrowserFiles implements Files {
  async list(path: string): Promise<{ files: string[]; folders: string[] }> {
    const names = { files: [] as string[], folders: [] as string[] };
    const folder = await folderAt(path.split('/')).catch(nothingWhenMissing);
    for await (const { kind, name } of folder?.values() ?? []) {
      names[kind === 'file' ? 'files' : 'folders'].push(name);
    }
    return names;
  }

  async read(path: string): Promise<Blob> {
    const [folders, name] = split(path);
    const file = await (await folderAt(folders)).getFileHandle(name);
    return file.getFile();
  }

  async write(path: string, content: Blob): Promise<void> {
    try {
      await writeFile(path, content);
    } catch (error) {
      const isFull = error instanceof DOMException && error.name === 'QuotaExceededError';
      throw isFull ? new DiskFullError() : error;
    }
  }

  async remove(path: string): Promise<void> {
    const [folders, name] = split(path);
    const folder = await folderAt(folders).catch(nothingWhenMissing);
    await folder?.removeEntry(name, { recursive: true }).catch(nothingWhenMissing);
  }
}

async function writeFile(path: string, content: Blob): Promise<void> {
  const [folders, name] = split(path);
  const folder = await folderAt(folders, { create: true });
  const file = await folder.getFileHandle(name, { create: true });
  const writable = await file.createWritable();
  try {
    await writable.write(content);
    await writable.close();
  } catch (error) {
    await writable.abort().catch(() => {}); // what it failed of counts
    throw error;
  }
}

function split(path: string): [folders: string[], name: string] {
  const names = path.split('/');
  return [names.slice(0, -1), names.at(-1) ?? ''];
}

async function folderAt(
  names: string[],
  options?: FileSystemGetDirectoryOptions,
): Promise<FileSystemDirectoryHandle> {
  let folder = await navigator.storage.getDirectory();
  for (const name of names) folder = await folder.getDirectoryHandle(name, options);
  return folder;
}

function nothingWhenMissing(error: DOMException): undefined {
  if (error.name !== 'NotFoundError') throw error;
}
