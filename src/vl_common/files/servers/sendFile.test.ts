import { expect, test } from 'vitest';
import { sendFile } from './sendFile.ts';

test.for([
  [429, 'Slow down', 'BusyFileServerError'],
  [500, '<html>', 'BusyFileServerError'],
  [503, '{"message":"Busy"}', 'BusyFileServerError'],
  [507, 'No space left', 'RefusedByFileServerError'],
  [413, '{"message":"Too large"}', 'RefusedByFileServerError'],
  [403, '<html>', 'Error'],
] as const)('a file server that answers %i %s: %s', async ([status, words, name]) => {
  const needs = {
    httpUpload: async () => new Response(words, { status }),
    signal: new AbortController().signal,
  };
  const sending = sendFile('https://files.example', { method: 'PUT', body: new Blob() }, needs);
  await expect(sending).rejects.toMatchObject({ name });
});
