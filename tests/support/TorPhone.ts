import type { Connections } from '../../src/platform/Connections.ts';
import type { TorHost } from '../../src/platform/TorHost.ts';

export const PORT = 9050;
const START = 4;

/** A phone with a Tor engine that does as it is told. */
export class TorPhone implements TorHost {
  /** What the engine was asked for, each call with its number in front, and which folders were removed. */
  readonly log: (Uint8Array | string)[] = [];
  /** What the next starts fail with. */
  readonly failures: string[] = [];
  /** A start lasts as long as this. */
  starting: Promise<unknown> = Promise.resolve();
  systemProxy: unknown;

  constructor(readonly connections = {} as Connections) {}

  async callEngine(call: number, values: Uint8Array): Promise<Uint8Array> {
    this.log.push(Uint8Array.of(call, ...values));
    if (call !== START) return new Uint8Array();
    await this.starting;
    const failure = this.failures.shift();
    if (failure) throw new Error(failure);
    return Uint8Array.of(PORT % 256, PORT / 256);
  }

  async openFolder(name: string): Promise<string> {
    return `/${name}`;
  }

  async removeFolder(name: string): Promise<void> {
    this.log.push(`remove ${name}`);
  }

  async isPortFree(port: number): Promise<boolean> {
    return port > 0;
  }

  async getSystemProxy(): Promise<unknown> {
    if (this.systemProxy instanceof Error) throw this.systemProxy;
    return this.systemProxy;
  }

  connectThrough(port: number): Connections {
    if (port !== PORT) throw new Error(`Nobody listens at ${port}`);
    return this.connections;
  }
}
