import { expect, test } from 'vitest';
import { BrowserFiles } from './BrowserFiles.ts';

test('files are there until they or their folder are removed', async () => {
  const files = new BrowserFiles();
  const write = (path: string, text: string) => files.write(path, new Blob([text]));
  await Promise.all([write('people/ann/a.txt', 'one'), write('people/b.txt', 'two')]);
  await write('people/b.txt', '2');
  expect(await files.list('people')).toEqual({ files: ['b.txt'], folders: ['ann'] });
  expect(await (await files.read('people/b.txt')).text()).toBe('2');

  await files.remove('people/b.txt');
  await expect(files.read('people/b.txt')).rejects.toThrow();
  await files.remove('people');
  await files.remove('people/ann');
  expect(await files.list('people/ann')).toEqual({ files: [], folders: [] });
  await expect(write('people/../ann', 'out of its folder')).rejects.toThrow();
});
