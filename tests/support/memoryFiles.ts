import type { Files } from '../../src/platform/Files.ts';

export function memoryFiles(): Files {
  const contents = new Map<string, Blob>();
  const isIn = (path: string, folder: string) => path === folder || path.startsWith(`${folder}/`);
  return {
    async list(folder) {
      const inside = [...contents.keys()].filter((path) => path.startsWith(`${folder}/`));
      const rests = inside.map((path) => path.slice(folder.length + 1).split('/'));
      const names = (isFile: boolean) =>
        rests.filter(({ length }) => (length === 1) === isFile).map(([name = '']) => name);
      return { files: names(true), folders: [...new Set(names(false))] };
    },
    async read(path) {
      const content = contents.get(path);
      if (!content) throw new Error(`There is no file ${path}`);
      return content;
    },
    async write(path, content) {
      contents.set(path, content);
    },
    async remove(path) {
      for (const file of contents.keys()) if (isIn(file, path)) contents.delete(file);
    },
  };
}
