import { renameSync, writeFileSync } from 'node:fs';

/** Whenever the process ends, the file has its old content or the new one, never a part. */
export function replaceFile(path: string, content: string): void {
  writeFileSync(`${path}.new`, content);
  renameSync(`${path}.new`, path);
}
