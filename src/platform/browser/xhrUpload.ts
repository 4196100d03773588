import type { Connections } from '../Connections.ts';
import { Failure } from '../Failure.ts';

/** `fetch` does not tell how much has been sent. */
export const xhrUpload: Connections['httpUpload'] = (url, upload) => {
  const { method, headers = {}, body, signal, onProgress } = upload;
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    request.open(method, url);
    request.responseType = 'blob';
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value);
    request.upload.onprogress = ({ loaded, total }) => onProgress?.(total ? loaded / total : 0);
    const { host } = new URL(url);
    request.onload = () => {
      const { response, status } = request;
      // Some servers make up numbers that no response can have.
      if (status > 599) reject(new Error(`${host} answers with ${status}`));
      else resolve(new Response(response.size ? response : null, { status }));
    };
    request.onerror = () =>
      reject(new Failure('SilentFileServerError', `Nobody answers at ${host}`));
    request.onabort = () => reject(signal?.reason);
    signal?.addEventListener('abort', () => request.abort(), { once: true });
    if (signal?.aborted) reject(signal.reason);
    else request.send(body);
  });
};
