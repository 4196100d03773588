import { expect, test, vi } from 'vitest';
import { openPicture } from '../../platform/browser/openPicture.ts';
import { WebURLHelper } from './WebURLHelper.ts';

const LINK = 'https://cake.example/1';
const html = (body: BodyInit, type = 'text/html; charset=utf-8') =>
  new Response(body, { headers: { 'content-type': type } });

/** Looks at a web that has nothing but these. An answer that never comes ends with the request. */
async function lookAt(
  web: Record<string, () => Promise<Response> | Response>,
  text = `Look: ${LINK}`,
  isShare = false,
) {
  const httpFetch = vi.fn(async (url: string, { signal }: RequestInit = {}) => {
    const given = new Promise<never>((_, reject) =>
      signal?.addEventListener('abort', () => reject(signal.reason)),
    );
    return Promise.race([web[url]?.() ?? new Response('', { status: 404 }), given]);
  });
  const keepPicture = vi.fn(async () => {});
  const { signal } = new AbortController();
  const open = openPicture(async (picture) => picture);
  const needs = { httpFetch, openPicture: open, keepPicture, signal };
  const preview = await WebURLHelper.getPreviewData(text, needs, { isShare });
  return { preview, asked: httpFetch.mock.calls.map(([url]) => url), keepPicture };
}

async function picture(width: number, height: number): Promise<Response> {
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext('2d');
  return new Response(await canvas.convertToBlob());
}

const endless = (beginning: string) => {
  const part = new TextEncoder().encode(' '.repeat(100_000));
  let sent = 0;
  const body = new ReadableStream({
    start: (rest) => rest.enqueue(new TextEncoder().encode(beginning)),
    pull(rest) {
      sent += part.length;
      if (sent > 50_000_000) throw new Error('Nobody should read so much');
      rest.enqueue(part);
    },
  });
  return html(body);
};

test('a page is shown with what it says about itself, and its biggest picture', async () => {
  const page = `<title> Cake &amp; more </title><meta name="description" content="With plums">
    <meta property="og:title" content="Plum cake">
    <img src="/small.png"><img src="drawing.svg"><img src="data:image/png;base64,AA==">
    <img src="javascript:alert(1)"><img src="big.png"><img src="//gone.example/1.png">`;
  const web = {
    [LINK]: () => html(page),
    'https://cake.example/small.png': () => picture(20, 10),
    'https://cake.example/big.png': () => picture(40, 30),
  };
  const image = { height: 30, url: 'https://cake.example/big.png', width: 40 };
  const facts = { description: 'With plums', image, link: LINK };
  const { preview, keepPicture } = await lookAt(web);
  expect(preview).toEqual({ ...facts, title: 'Cake & more' });
  expect(keepPicture).toHaveBeenCalledExactlyOnceWith(image.url, expect.any(Blob));
  expect((await lookAt(web, LINK, true)).preview).toEqual({ ...facts, title: 'Plum cake' });
});

test('a link to a picture is shown as that', async () => {
  const web = {
    [LINK]: async () => html(await (await picture(40, 30)).blob(), 'image/png'),
  };
  const image = { height: 30, url: LINK, width: 40 };
  expect((await lookAt(web)).preview).toEqual({
    description: null,
    image,
    link: LINK,
    title: null,
  });
});

test.each([
  ['no link', 'Me: ann@cake.example', {}],
  ['no address that says so', 'fish.and.chips', {}],
  ['only code', `\`\`\`${LINK}\`\`\``, {}],
  ['a page that is not there', LINK, {}],
  ['an old page', LINK, { [LINK]: () => html('<meta charset="latin1"><title>Cake</title>') }],
  ['damaged letters', LINK, { [LINK]: () => html(new Uint8Array([60, 255, 254])) }],
  ['a file', LINK, { [LINK]: () => html('<title>Cake</title>', 'application/pdf') }],
])('%s has no preview', async (_, text, web) => {
  const { preview, asked } = await lookAt(web, text);
  expect(preview).toMatchObject({ title: null, description: null, image: null });
  if (text !== LINK) expect(asked).toEqual([]);
});

test('only the beginning of an endless page is read', async () => {
  const { preview } = await lookAt({ [LINK]: () => endless('<title>Long</title>') });
  expect(preview.title).toBe('Long');
});

test('a picture that never comes costs five seconds and not the preview', async () => {
  const never = () => new Promise<Response>(() => {});
  const page = '<title>Cake</title><img src="1.png"><img src="2.png">';
  const web = { [LINK]: () => html(page), 'https://cake.example/1.png': never };
  const start = performance.now();
  expect((await lookAt(web)).preview).toMatchObject({ title: 'Cake', image: null });
  expect(performance.now() - start).toBeLessThan(6000);
});
