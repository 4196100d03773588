import { expect, test, vi } from 'vitest';
import { memoryFiles } from '../../../tests/support/memoryFiles.ts';
import { partsOf } from '../../../tests/support/partsOf.ts';
import { encryptFile } from '../../chatcore/common/thread/fileEncryption.ts';
import { FilmParts } from './FilmParts.ts';
import { type AskForPart, LockedFilm } from './LockedFilm.ts';
import { RemoteFilm } from './RemoteFilm.ts';

const KEY = 'a1'.repeat(32);
const NONCE = '0f'.repeat(16);
const film = Uint8Array.from({ length: 1000 }, (_, i) => i % 251);

/** Finds the film as the app does after a start: what `files` has of it is known. */
async function find(ask: AskForPart, key?: string, nonce?: string, files = memoryFiles()) {
  const locked = await LockedFilm.find(await FilmParts.open(files, 'film'), ask);
  return { locked, film: await RemoteFilm.unlock(locked, key, nonce) };
}

async function read(film: RemoteFilm, start: number, end: number): Promise<Uint8Array> {
  return new Response(await film.read(start, end)).bytes();
}

test.each([['without a key'], ['locked', KEY, NONCE], ['locked without a nonce', KEY]])(
  'any part of a film can be read alone, from the server and from the disk: %s',
  async (_, key?: string, nonce?: string) => {
    const file = new Blob([film]);
    const ask = partsOf(key ? await encryptFile(file, key, nonce) : file);
    const { film: remote, locked } = await find(ask, key, nonce);
    expect([remote.size, locked.hasParts]).toEqual([film.length, true]);
    for (const [start, end] of [
      [333, 999],
      [0, 1],
      [15, 17],
      [16, 32],
      [0, 1000],
      [999, 1000],
    ] as const)
      expect(await read(remote, start, end)).toEqual(film.slice(start, end));
  },
);

test('each part is fetched once, also by the next start, and then the film plays without a network', async () => {
  const locked = await encryptFile(new Blob([film]), KEY, NONCE);
  const files = memoryFiles();
  const ask = vi.fn(partsOf(locked));
  const { film: first } = await find(ask, KEY, NONCE, files);
  await read(first, 320, 640);
  const { film: second, locked: stored } = await find(ask, KEY, NONCE, files);
  expect(await read(second, 0, 1000)).toEqual(film);
  expect(ask.mock.calls.map(([range]) => range)).toEqual([
    'bytes=0-',
    'bytes=320-639',
    'bytes=0-319',
    'bytes=640-1015',
  ]);
  expect(await (await stored.complete())?.bytes()).toEqual(await locked.bytes());
  const offline = async () => Promise.reject(new TypeError('There is no network'));
  const { film: third } = await find(offline, KEY, NONCE, files);
  expect(await read(third, 100, 900)).toEqual(film.slice(100, 900));
});

test('whoever stops watching keeps what has come', async () => {
  const files = memoryFiles();
  const { film: first } = await find(partsOf(new Blob([film])), undefined, undefined, files);
  const reader = (await first.read(0, 1000)).getReader();
  while ((await reader.read()).value?.at(-1) !== 111);
  await reader.cancel();
  await vi.waitFor(async () =>
    expect((await files.list('film')).files).toContainEqual(expect.stringMatching(/^0-1\d\d$/)),
  );
});

test('a server that sends without end gives no more than it was asked for', async () => {
  const { film: remote } = await find(partsOf(new Blob([film]), { isEndless: true }));
  expect(await read(remote, 100, 200)).toEqual(film.slice(100, 200));
});

test('a film whose server gives no parts says so', async () => {
  const ask = async () => new Response('all of it', { headers: { 'content-length': '9' } });
  expect((await find(ask)).locked).toMatchObject({ hasParts: false, size: 9 });
  const refuse = async () => new Response('', { status: 404 });
  await expect(find(refuse)).rejects.toThrow('404');
});
