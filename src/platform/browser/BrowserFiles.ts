import type { Files } from '../Files.ts';
import { folderAt, nothingWhenMissing, split } from './filePlaces.ts';

/**
 * Keeps files in the origin-private file system, which no other site and no other app can read. The browser does the
 * work in a process of its own, so only `write` needs a worker: that of `fileTasks`.
 */
export class BrowserFiles implements Files {
  constructor(readonly write: Files['write']) {}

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

  async remove(path: string): Promise<void> {
    const [folders, name] = split(path);
    const folder = await folderAt(folders).catch(nothingWhenMissing);
    await folder?.removeEntry(name, { recursive: true }).catch(nothingWhenMissing);
  }
}
