/** How the app reaches servers. Only the one gate in front of it is called by others. */
export interface Connections {
  openSocket(url: string): WebSocket;
  httpFetch(url: string, request?: RequestInit): Promise<Response>;
  /** For files: somebody wants to see how far it is. */
  httpUpload(url: string, upload: HttpUpload): Promise<Response>;
}

export interface HttpUpload {
  method: 'POST' | 'PUT';
  headers?: Record<string, string>;
  body: Blob | FormData;
  signal?: AbortSignal;
  /** From 0 to 1. Not every device tells. */
  onProgress?: (share: number) => void;
}
