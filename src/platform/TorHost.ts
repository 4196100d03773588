import type { Connections } from './Connections.ts';

/** What the shell on a phone gives so that Tor can run beside the app. A browser has none of it. */
export interface TorHost {
  /** Calls the engine by number. Fails with the engine's own words. */
  callEngine(call: number, values: Uint8Array): Promise<Uint8Array>;
  /** Makes the folder if it is missing, beside the app's other files, and answers its path. */
  openFolder(name: string): Promise<string>;
  removeFolder(name: string): Promise<void>;
  isPortFree(port: number): Promise<boolean>;
  /** The phone's own setting, by protocol: "http", "https", "socks5". */
  getSystemProxy(): Promise<unknown>;
  /** Through the SOCKS proxy at this port of the phone, which also finds the host behind a name. */
  connectThrough(proxyPort: number): Connections;
}
