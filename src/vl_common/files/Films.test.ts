import { resolveObjectURL } from 'node:buffer';
import { afterEach, expect, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import type { Person } from '../../../tests/clients/Person.ts';
import { partsOf } from '../../../tests/support/partsOf.ts';
import { encryptFile } from '../../chatcore/common/thread/fileEncryption.ts';
import { DiskFullError } from '../../platform/SqlStore.ts';
import type { Films } from './Films.ts';

const film = 'film 3'.padEnd(5000, '.');
const decryptKey = 'a1'.repeat(32);
const sourceOf = (name: string) => ({ url: `https://films.example/${name}`, decryptKey });

afterEach(() => void vi.restoreAllMocks());

const locked = (text: string) => encryptFile(new Blob([text]), decryptKey);

/** From now on the server has this file under all links. Without one there is no network. */
async function serve({ client, core }: Person, file?: Blob) {
  const { films, imageCache } = client.filesOf(core);
  const ask = vi.spyOn(imageCache, 'askForPart');
  if (file) ask.mockImplementation((_, range) => partsOf(file)(range));
  else ask.mockRejectedValue(new TypeError('There is no network'));
  return films();
}

/** From the first to the last byte. */
async function watch(films: Films, name: string): Promise<string | undefined> {
  const { address } = await films.open(sourceOf(name));
  return resolveObjectURL(address)?.text();
}

test('a film that was watched is there without a network, also after a restart', async ({
  ann,
  peers,
}) => {
  expect(await watch(await serve(ann, await locked(film)), '1')).toBe(film);
  await ann.enterCircle(`${peers.relayUrl}/other`);
  await ann.enterCircle(peers.relayUrl);
  const films = await serve(ann);
  expect(await watch(films, '1')).toBe(film);
  expect(await (await films.fetchWhole(sourceOf('1'))).text()).toBe(film);
});

test('a film that its server has exchanged is thrown away once all of it is here, and checked first from then on', async ({
  ann,
}) => {
  const right = await locked(film);
  const films = await serve(ann, new Blob([right.slice(0, 100), 'X', right.slice(101)]));
  expect(await watch(films, '1')).toHaveLength(film.length);
  const { url } = sourceOf('1');
  await vi.waitFor(() => expect(films.falseOnes.value).toEqual(new Set([url])));
  await expect(watch(films, '1')).rejects.toMatchObject({ name: 'FalseFileError' });
  await serve(ann, right);
  expect(await watch(films, '1')).toBe(film);
});

test('on a full device the film goes that was watched longest ago, and nothing that the user has sent', async ({
  ann,
}) => {
  const { imageCache } = ann.client.filesOf(ann.core);
  const { files } = ann.client.host;
  await imageCache.keepFile(sourceOf('sent').url, await locked(film));
  const films = await serve(ann, await locked(film));
  let time = Date.now();
  vi.spyOn(Date, 'now').mockImplementation(() => time++);
  for (const name of ['1', '2', '3', '1']) await watch(films, name);

  const write = files.write.bind(files);
  const remove = vi.spyOn(files, 'remove');
  vi.spyOn(files, 'write').mockImplementation(async (...file) => {
    if (!remove.mock.calls.length) throw new DiskFullError();
    await write(...file);
  });
  await imageCache.keepFile('photo', new Blob(['a photo']));
  await serve(ann);
  await expect(watch(films, '2')).rejects.toThrow('no network');
  for (const name of ['1', '3', 'sent']) expect(await watch(films, name)).toBe(film);
});

test('a first picture is kept locked, each time with another nonce', async ({ ann }) => {
  const { films, imageCache } = ann.client.filesOf(ann.core);
  const { stills } = await films();
  const kept = vi.spyOn(imageCache, 'putFile');
  for (let i = 0; i < 2; i++) await stills.keep(sourceOf('1'), new Blob(['a still']));
  expect(await (await stills.stillOf(sourceOf('1'))).text()).toBe('a still');
  const [first, second] = await Promise.all(kept.mock.calls.map(([, file]) => file.text()));
  expect(first).not.toContain('a still');
  expect(first?.slice(0, 32)).not.toBe(second?.slice(0, 32));
});

test.for([
  { size: 10 * 2 ** 20, isFetched: true },
  { size: 10 * 2 ** 20 + 1, isFetched: false },
])(
  'without parts a film of $size bytes is fetched for its first picture: $isFetched',
  async ({ size, isFetched }, { ann }) => {
    const { films, imageCache } = ann.client.filesOf(ann.core);
    const headers = { 'content-length': String(size) };
    vi.spyOn(imageCache, 'askForPart').mockResolvedValue(new Response('film 3', { headers }));
    const download = vi.spyOn(imageCache, 'download').mockResolvedValue(new Blob(['film 3']));
    const still = (await films()).stills.stillOf({ url: 'https://films.example/1' });
    if (isFetched) expect(await (await still).text()).toBe('a still');
    else await expect(still).rejects.toThrow('too large');
    expect(download).toHaveBeenCalledTimes(isFetched ? 1 : 0);
  },
);
