/** How the app reaches servers. Only the one gate in front of it is called by others. */
export interface Connections {
  openSocket(url: string): WebSocket;
  httpFetch(url: string, request?: RequestInit): Promise<Response>;
}
