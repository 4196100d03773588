import type { AddressInfo } from 'node:net';
import { type WebSocket, WebSocketServer } from 'ws';

/** One connection, as the relay sees it. */
export interface Caller {
  say(...frame: unknown[]): void;
  readonly socket: WebSocket;
}

type Answer = (caller: Caller, type: string, ...frame: unknown[]) => void;

/** A relay that does what a test tells it. */
export class ScriptedRelay {
  /** Everything that was sent here, the frames as they were. */
  readonly heard: unknown[][] = [];
  readonly callers: Caller[] = [];

  static async start(answer: Answer = () => {}, port = 0): Promise<ScriptedRelay> {
    const server = new WebSocketServer({ host: '127.0.0.1', port });
    await new Promise((resolve) => server.once('listening', resolve));
    return new ScriptedRelay(server, answer);
  }

  private constructor(
    private readonly server: WebSocketServer,
    answer: Answer,
  ) {
    server.on('connection', (socket) => {
      const caller: Caller = {
        socket,
        say: (...frame) => socket.send(JSON.stringify(frame)),
      };
      this.callers.push(caller);
      socket.on('message', (data) => {
        const frame: [string, ...unknown[]] = JSON.parse(String(data));
        this.heard.push(frame);
        answer(caller, ...frame);
      });
    });
  }

  get url(): string {
    return `ws://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  heardOf(type: string): unknown[][] {
    return this.heard.filter((frame) => frame[0] === type);
  }

  async close(): Promise<void> {
    for (const client of this.server.clients) client.terminate();
    await new Promise((resolve) => this.server.close(resolve));
  }
}
