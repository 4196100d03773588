import type { AddressInfo } from 'node:net';
import { onTestFinished } from 'vitest';
import { WebSocket, WebSocketServer } from 'ws';

// biome-ignore lint/suspicious/noExplicitAny: tests look into frames of all kinds
type Frame = any[];

type Handlers = Pick<MoodyRelay, 'toRelay' | 'toClient'>;

const HALF_A_DAY = 43_200;
const TOO_BUSY = 'error: too busy';

const calm: Handlers = { toRelay: (frame) => frame, toClient: (frame) => [frame] };

/** What relays of the world do at times. Each lasts until the next one. */
const moods = {
  calm: () => calm,
  /** Refuses the next event, and takes it when it comes again. */
  'wants it slower': () => {
    let hasRefused = false;
    return {
      ...calm,
      toRelay: (frame, answer) => {
        if (hasRefused || frame[0] !== 'EVENT') return frame;
        hasRefused = true;
        answer('OK', frame[1].id, false, 'rate-limited: slow down');
        return undefined;
      },
    };
  },
  /** Drops everything, and says only that. */
  'drops frames': () => ({
    ...calm,
    toRelay: (_, answer) => {
      answer('NOTICE', 'rate limited');
      return undefined;
    },
  }),
  /** Takes events, and tells nothing. */
  busy: () => ({
    ...calm,
    toRelay: (frame, answer) => {
      if (frame[0] !== 'REQ') return frame;
      answer('CLOSED', frame[1], TOO_BUSY);
      return undefined;
    },
  }),
  /** Has deleted what is older than half a day. */
  forgetful: () => ({
    ...calm,
    toClient: (frame) =>
      frame[0] === 'EVENT' && frame[2].created_at < Date.now() / 1000 - HALF_A_DAY ? [] : [frame],
  }),
} satisfies Record<string, () => Handlers>;

/** Stands before a real relay, and does with its frames what the test wants. */
export class MoodyRelay {
  /** Returns the frame that the relay gets, at once or later. `answer` sends a frame to the client instead. */
  toRelay: (
    frame: Frame,
    answer: (...frame: unknown[]) => void,
  ) => Frame | undefined | Promise<Frame> = calm.toRelay;
  /** Returns the frame that the client gets, at once or later: then all following frames wait, too. */
  toClient: (frame: Frame) => Frame[] | Promise<Frame[]> = calm.toClient;

  private isAway = false;
  /** Each ends one open subscription, with the relay's words. */
  private readonly subscriptions = new Map<string, (words: string) => void>();

  static async start(relayUrl: string): Promise<MoodyRelay> {
    const server = new WebSocketServer({ host: '127.0.0.1', port: 0 });
    await new Promise((resolve) => server.once('listening', resolve));
    const relay = new MoodyRelay(server, relayUrl);
    onTestFinished(() => {
      for (const client of server.clients) client.terminate();
      server.close();
    });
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

  be(mood: keyof typeof moods): void {
    Object.assign(this, moods[mood]());
    if (mood === 'busy') for (const end of this.subscriptions.values()) end(TOO_BUSY);
  }

  /** Cuts all connections, and refuses new ones until `comeBack`. */
  goAway(): void {
    this.isAway = true;
    for (const client of this.server.clients) client.terminate();
  }

  comeBack(): void {
    this.isAway = false;
  }

  /** Open connections stay open, but nothing passes there any more: so it is on a phone that changes networks. */
  loseConnections(): void {
    for (const client of this.server.clients) client.pause();
  }

  private connect(client: WebSocket, relay: WebSocket): void {
    if (this.isAway) client.terminate();
    const isOpen = new Promise((resolve) => relay.once('open', resolve));
    const answer = (...frame: unknown[]) => client.send(JSON.stringify(frame));
    client.on('message', async (data) => {
      await isOpen;
      const frame = await this.toRelay(JSON.parse(String(data)), answer);
      if (!frame) return;
      relay.send(JSON.stringify(frame));
      const [type, id] = frame;
      if (type === 'CLOSE') this.subscriptions.delete(id);
      if (type !== 'REQ') return;
      this.subscriptions.set(id, (words) => {
        this.subscriptions.delete(id);
        relay.send(JSON.stringify(['CLOSE', id]));
        answer('CLOSED', id, words);
      });
    });
    let lastTurn = Promise.resolve();
    relay.on('message', (data) => {
      lastTurn = lastTurn.then(async () => {
        const frames = await this.toClient(JSON.parse(String(data)));
        if (!client.isPaused) for (const frame of frames) answer(...frame);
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
