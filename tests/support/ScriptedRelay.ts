import type { AddressInfo } from 'node:net';
import { onTestFinished } from 'vitest';
import { type WebSocket, WebSocketServer } from 'ws';

/** Answers a frame. `say` sends frames to the client from which it came. */
export type Script = (
  say: (...frame: unknown[]) => void,
  type: string,
  // biome-ignore lint/suspicious/noExplicitAny: tests look into frames of all kinds
  ...frame: any[]
) => void;

/** A relay that does what the test tells it, until that ends. */
export class ScriptedRelay {
  /** The frames that came, in their order. */
  readonly heard: unknown[][] = [];

  static async start(script: Script = () => {}): Promise<ScriptedRelay> {
    const server = new WebSocketServer({ host: '127.0.0.1', port: 0 });
    await new Promise((resolve) => server.once('listening', resolve));
    const relay = new ScriptedRelay(server, script);
    onTestFinished(() => relay.close());
    return relay;
  }

  private constructor(
    private readonly server: WebSocketServer,
    script: Script,
  ) {
    server.on('connection', (socket) => {
      socket.on('message', (data) => {
        const frame: [string, ...unknown[]] = JSON.parse(String(data));
        this.heard.push(frame);
        script((...answer) => socket.send(JSON.stringify(answer)), ...frame);
      });
    });
  }

  get url(): string {
    return `ws://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  get callers(): Set<WebSocket> {
    return this.server.clients;
  }

  say(...frame: unknown[]): void {
    for (const caller of this.callers) caller.send(JSON.stringify(frame));
  }

  /** The second entry of each frame of this type. */
  heardOf(type: string): unknown[] {
    return this.heard.filter((frame) => frame[0] === type).map((frame) => frame[1]);
  }

  async close(): Promise<void> {
    for (const caller of this.callers) caller.terminate();
    await new Promise<unknown>((resolve) => this.server.close(resolve));
  }
}
