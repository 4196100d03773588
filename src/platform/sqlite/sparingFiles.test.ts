import { expect, test, vi } from 'vitest';
import { sparingFiles } from './sparingFiles.ts';

test.each([
  ['Chromium', 'NoModificationAllowedError'],
  ['Safari', 'InvalidStateError'],
])('a file that another page still holds is waited for in %s', async (_, name) => {
  const file = {};
  const createSyncAccessHandle = vi.fn(async () => file);
  createSyncAccessHandle.mockRejectedValueOnce(new DOMException('It is held', name));
  const prototype = { createSyncAccessHandle };
  vi.stubGlobal('FileSystemFileHandle', { prototype });
  vi.stubGlobal('FileSystemDirectoryHandle', class {});
  expect(await sparingFiles(() => prototype.createSyncAccessHandle())).toBe(file);
});
