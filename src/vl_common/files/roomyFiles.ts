import type { Files } from '../../platform/Files.ts';

/** The same files. On a full device `makeRoom` is called before a file is given up, until it returns false. */
export function roomyFiles(files: Files, makeRoom: () => Promise<boolean>): Files {
  const write: Files['write'] = async (path, content) => {
    try {
      await files.write(path, content);
    } catch (error) {
      const isFull = error instanceof Error && error.name === 'DiskFullError';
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
