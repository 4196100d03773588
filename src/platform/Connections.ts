/** How the app reaches servers. Only `VLHttpOverrides` calls this, the gate that all others go through. */
export interface Connections {
  openSocket(url: string): WebSocket;
  httpFetch(url: string, request?: RequestInit): Promise<Response>;
  /** For files, since people want to see how much has been sent. */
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
