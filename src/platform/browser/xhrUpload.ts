import type { Connections } from '../Connections.ts';

/** `fetch` does not tell how much has been sent. */
export const xhrUpload: Connections['httpUpload'] = (url, upload) => {
  const { method, headers = {}, body, signal, onProgress } = upload;
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    request.open(method, url);
    request.responseType = 'blob';
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value);
    request.upload.onprogress = ({ loaded, total }) => onProgress?.(total ? loaded / total : 0);
    request.onload = () => {
      const { response, status } = request;
      resolve(new Response(response.size ? response : null, { status }));
    };
    request.onerror = () => reject(new TypeError(`Nobody answers at ${new URL(url).host}`));
    request.onabort = () => reject(signal?.reason);
    signal?.addEventListener('abort', () => request.abort(), { once: true });
    if (signal?.aborted) reject(signal.reason);
    else request.send(body);
  });
};
