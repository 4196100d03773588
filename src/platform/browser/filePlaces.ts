/** Where paths lead in the origin-private file system. */
export async function folderAt(
  names: string[],
  options?: FileSystemGetDirectoryOptions,
): Promise<FileSystemDirectoryHandle> {
  let folder = await navigator.storage.getDirectory();
  for (const name of names) folder = await folder.getDirectoryHandle(name, options);
  return folder;
}

export function split(path: string): [folders: string[], name: string] {
  const names = path.split('/');
  return [names.slice(0, -1), names.at(-1) ?? ''];
}

export function nothingWhenMissing(error: DOMException): undefined {
  if (error.name !== 'NotFoundError') throw error;
}
