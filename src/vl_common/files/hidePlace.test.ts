import { expect, test } from 'vitest';
import { hidePlace } from './hidePlace.ts';

/** Returns a box, the part of which films are made: a length, a name and what is inside. */
function box(name: string, ...inside: Buffer[]): Buffer {
  const content = Buffer.concat(inside);
  const head = Buffer.alloc(8, `....${name}`);
  head.writeUInt32BE(8 + content.length);
  return Buffer.concat([head, content]);
}

const text = (words: string) => Buffer.from(words);
const place = box('udta', box('©xyz', text('+52.5+13.4/')));
const index = (...telltales: Buffer[]) =>
  box('moov', box('mvhd', text('udta')), ...telltales, box('trak', box('mdia'), ...telltales));

test.each([
  ['an index at the end', [box('ftyp'), box('mdat', text('pictures')), index(place)]],
  ['an index at the beginning', [index(place, box('meta', place)), box('mdat', text('pictures'))]],
])('with %s nothing moves in a film, and the place is gone', async (_, boxes) => {
  const film = Buffer.concat(boxes);
  const hidden = Buffer.from(await (await hidePlace(new Blob([film]))).arrayBuffer());
  expect(hidden.length).toBe(film.length);
  expect(hidden.includes('+52.5')).toBe(false);
  for (const kept of ['mvhdudta', 'mdia', 'pictures'])
    expect(hidden.indexOf(kept)).toBe(film.indexOf(kept));
});

test.each([
  ['nothing', ''],
  ['another kind of film', '\x1aE\xdf\xa3webm'],
  ['a box that is longer than the film', '\0\0\xffmoov....udta'],
  ['a box that ends before it begins', '\0\0\0\x01moov\0\0\0\0\0\0\0\0udta'],
])('%s stays as it is', async (_, film) => {
  expect(await (await hidePlace(new Blob([film]))).text()).toBe(film);
});
