import { expect, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';

const url = 'https://files.example/1';

test('a first picture is kept locked, each time with another nonce', async ({ ann }) => {
  const { films: openFilms, imageCache } = ann.client.filesOf(ann.core);
  const films = await openFilms();
  const source = { url, decryptKey: 'a1'.repeat(32) };
  const kept = vi.spyOn(imageCache, 'putFile');
  for (let i = 0; i < 2; i++) await films.keepStill(source, new Blob(['a still']));
  expect(await (await films.stillOf(source)).text()).toBe('a still');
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
    const fetchWhole = vi.spyOn(imageCache, 'getSingleFile');
    fetchWhole.mockImplementation(async (_url, open) => open(new Blob(['film 3'])));
    const still = (await films()).stillOf({ url });
    if (isFetched) expect(await (await still).text()).toBe('a still');
    else await expect(still).rejects.toThrow('too large');
    expect(fetchWhole).toHaveBeenCalledTimes(isFetched ? 1 : 0);
  },
);
