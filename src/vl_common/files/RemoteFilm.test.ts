import { expect, test } from 'vitest';
import { encryptFile } from '../../chatcore/common/thread/fileEncryption.ts';
import { type AskForPart, RemoteFilm } from './RemoteFilm.ts';

const KEY = 'a1'.repeat(32);
const film = Uint8Array.from({ length: 1000 }, (_, i) => i % 251);

/** A server that knows ranges, and sends a few bytes at a time. */
function serve(file: Blob): AskForPart {
  return async (range) => {
    const [, from = '0', to] = /^bytes=(\d+)-(\d*)$/.exec(range) ?? [];
    const part = file.slice(Number(from), to ? Number(to) + 1 : file.size);
    const pieces = new TransformStream<Uint8Array, Uint8Array<ArrayBuffer>>({
      transform(bytes, smaller) {
        for (let at = 0; at < bytes.length; at += 7) smaller.enqueue(bytes.slice(at, at + 7));
      },
    });
    const body = part.stream().pipeThrough(pieces);
    return new Response(body, { status: 206, headers: { 'content-length': String(part.size) } });
  };
}

test.each([['without a key'], ['locked', KEY, '0f'.repeat(16)], ['locked without a nonce', KEY]])(
  'any part of a film can be read alone: %s',
  async (_, key?: string, nonce?: string) => {
    const file = new Blob([film]);
    const ask = serve(key ? await encryptFile(file, key, nonce) : file);
    const remote = await RemoteFilm.find(ask, key, nonce);
    expect([remote.size, remote.hasParts]).toEqual([film.length, true]);
    for (const [start, end] of [
      [0, 1000],
      [0, 1],
      [15, 17],
      [16, 32],
      [333, 999],
      [999, 1000],
    ] as const) {
      const part = await new Response(await remote.read(start, end)).bytes();
      expect(part).toEqual(film.slice(start, end));
    }
  },
);

test('a film whose server gives no parts says so', async () => {
  const ask = async () => new Response('all of it', { headers: { 'content-length': '9' } });
  expect(await RemoteFilm.find(ask)).toMatchObject({ hasParts: false, size: 9 });
  const refuse = async () => new Response('', { status: 404 });
  await expect(RemoteFilm.find(refuse)).rejects.toThrow('404');
});
