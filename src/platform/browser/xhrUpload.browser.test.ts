import { expect, test, vi } from 'vitest';
import { xhrUpload } from './xhrUpload.ts';

test('an upload ends also when the answer is none that browsers know', async () => {
  vi.spyOn(XMLHttpRequest.prototype, 'status', 'get').mockReturnValue(999);
  const upload = xhrUpload(location.origin, { method: 'POST', body: new Blob(['a photo']) });
  await expect(upload).rejects.toThrow('answers with 999');
});
