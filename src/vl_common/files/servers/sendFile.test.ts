import { expect, onTestFinished, test, vi } from 'vitest';
import type { HttpUpload } from '../../../platform/Connections.ts';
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

test('a file whose connection has died in a gap is sent anew when the network is back', async () => {
  const device = new EventTarget();
  vi.stubGlobal('window', device);
  vi.stubGlobal('navigator', {});
  onTestFinished(() => void vi.unstubAllGlobals());
  const httpUpload = vi
    .fn(async (_url: string, _upload: HttpUpload) => new Response('here'))
    .mockImplementationOnce(
      (_url, { signal }) =>
        new Promise((_resolve, reject) => {
          signal?.addEventListener('abort', () => reject(signal.reason));
        }),
    );
  const { signal } = new AbortController();
  const upload = { method: 'PUT', body: new Blob() } as const;
  const sending = sendFile('https://files.example', upload, { httpUpload, signal });
  device.dispatchEvent(new Event('online'));
  expect(await sending).toBe('here');
  expect(httpUpload).toHaveBeenCalledTimes(2);
});
