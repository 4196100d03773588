import type { AddressInfo } from 'node:net';
import { onTestFinished } from 'vitest';
import { WebSocket, WebSocketServer } from 'ws';

// biome-ignore lint/suspicious/noExplicitAny: tests look into frames of all kinds
type Frame = any[];

/** Stands before a real relay, and does with its frames what the test wants. */
export class MoodyRelay {
  /** Returns the frame that the relay gets, at once or later. `answer` sends a frame to the client instead. */
  toRelay: (
    frame: Frame,
    answer: (...frame: unknown[]) => void,
  ) => Frame | undefined | Promise<Frame> = (frame) => frame;
  /** Returns the frame that the client gets, at once or later: then all following frames wait, too. */
  toClient: (frame: Frame) => Frame[] | Promise<Frame[]> = (frame) => [frame];

  private isAway = false;

  static async start(relayUrl: string): Promise<MoodyRelay> {
    const server = new WebSocketServer({ host: '127.0.0.1', port: 0 });
    await new Promise((resolve) => server.once('listening', resolve));
    const relay = new MoodyRelay(server, relayUrl);
    onTestFinished(() => void server.close());
    return relay;
  }

  private constructor(
    private readonly server: WebSocketServer,
    relayUrl: string,
  ) {
    server.on('connection', (client, { headers }) => {
      // The relay hears by which name it was called, as behind other proxies: authentication needs that.
      const host = headers.host ?? '';
      this.connect(client, new WebSocket(relayUrl, { headers: { host } }));
    });
  }

  get url(): string {
    return `ws://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  /** Cuts all connections, and refuses new ones until `comeBack`. */
  goAway(): void {
    this.isAway = true;
    for (const client of this.server.clients) client.terminate();
  }

  comeBack(): void {
    this.isAway = false;
  }

  private connect(client: WebSocket, relay: WebSocket): void {
    if (this.isAway) client.terminate();
    const isOpen = new Promise((resolve) => relay.once('open', resolve));
    const answer = (...frame: unknown[]) => client.send(JSON.stringify(frame));
    client.on('message', async (data) => {
      await isOpen;
      const frame = await this.toRelay(JSON.parse(String(data)), answer);
      if (frame) relay.send(JSON.stringify(frame));
    });
    let lastTurn = Promise.resolve();
    relay.on('message', (data) => {
      lastTurn = lastTurn.then(async () => {
        for (const frame of await this.toClient(JSON.parse(String(data)))) answer(...frame);
      });
    });
    relay.on('error', () => client.terminate());
    relay.on('close', () => client.close());
    client.on('close', () => relay.close());
  }
}

export function isGroupEvent([type, event]: Frame): boolean {
  return type === 'EVENT' && event.kind === 445;
}
