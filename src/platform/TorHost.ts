import type { Connections } from './Connections.ts';

/** What Tor needs of a phone, through the shell in which the app runs there. A browser has none of it. */
export interface TorHost {
  /** Calls the engine by number. Fails with the engine's own words. */
  callEngine(call: number, values: Uint8Array): Promise<Uint8Array>;
  /** Makes the folder if it is missing, beside the app's other files, and returns its path. */
  openFolder(name: string): Promise<string>;
  removeFolder(name: string): Promise<void>;
  isPortFree(port: number): Promise<boolean>;
  /** The phone's own setting, by protocol: "http", "https", "socks5". */
  getSystemProxy(): Promise<unknown>;
  /** Connects through the SOCKS proxy at this port of the phone, which also looks up the names of hosts. */
  connectThrough(proxyPort: number): Connections;
}
