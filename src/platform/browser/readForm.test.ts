import { expect, test } from 'vitest';
import { readForm } from './readForm.ts';

test('a form is read as it was sent: texts in any language, and large files byte for byte', async () => {
  const film = new Uint8Array(9 * 2 ** 20).map((_, i) => (i % 251 ? i : 13));
  const form = new FormData(); // browsers write its fields in this order
  form.append('text', 'Привет,\r\n\r\nмир');
  form.append('url', '');
  form.append('photo', new File([film], 'Łódź.mp4', { type: 'video/mp4' }));
  form.append('photo', new File(['\r\n--'], 'lake.jpg', { type: 'image/jpeg' }));
  const fields = await readForm(await new Response(form).blob());
  expect(fields.map(([name]) => name)).toEqual(['text', 'url', 'photo', 'photo']);
  const [text, url, ...photos] = fields.map(([, value]) => value);
  expect([await text?.text(), await url?.text()]).toEqual(['Привет,\r\n\r\nмир', '']);
  expect(photos.map(({ name, type }) => [name, type])).toEqual([
    ['Łódź.mp4', 'video/mp4'],
    ['lake.jpg', 'image/jpeg'],
  ]);
  const [first = '', second] = await Promise.all(photos.map((photo) => photo.arrayBuffer()));
  expect(Buffer.compare(new Uint8Array(first as ArrayBuffer), film)).toBe(0);
  expect(new TextDecoder().decode(second)).toBe('\r\n--');
});

test.for([
  ['nothing', ''],
  ['a text', 'no form'],
  ['only a border', '--a\r\n'],
  ['only empty lines', '\r\n\r\n'],
  ['a million fields', 'a=\r\n'.repeat(1_000_000)],
] as const)('%s is no form, and has no fields', async ([, text]) => {
  expect(await readForm(new Blob([text]))).toEqual([]);
});
