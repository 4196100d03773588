import type { Files } from '../../platform/Files.ts';
import { nameOfError } from '../../platform/nameOfError.ts';

/** Returns the files of a device. If that is full, a file is given up only when `makeRoom` finds nothing to delete. */
export function roomyFiles(files: Files, makeRoom: () => Promise<boolean>): Files {
  const write: Files['write'] = async (path, content) => {
    try {
      await files.write(path, content);
    } catch (error) {
      const isFull = nameOfError(error) === 'DiskFullError';
      if (!isFull || !(await makeRoom())) throw error;
      await write(path, content);
    }
  };
  return {
    list: (folder) => files.list(folder),
    read: (path) => files.read(path),
    remove: (path) => files.remove(path),
    write,
  };
}
