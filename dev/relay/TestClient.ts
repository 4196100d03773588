import type { Filter } from 'nostr-tools/filter';
import { type Event, finalizeEvent } from 'nostr-tools/pure';
import WebSocket from 'ws';
import { secondsNow } from './events.ts';

export function sign(
  key: Uint8Array,
  kind: number,
  tags: string[][] = [],
  content = '',
  created_at = secondsNow(),
): Event {
  return finalizeEvent({ kind, created_at, tags, content }, key);
}

/** A connection that waits for frames by their type. */
export class TestClient {
  private readonly socket: WebSocket;
  private received: unknown[][] = [];
  private wake = () => {};

  private constructor(url: string) {
    this.socket = new WebSocket(url);
    this.socket.on('message', (data) => {
      this.received.push(JSON.parse(String(data)));
      this.wake();
    });
  }

  static async connect(url: string): Promise<TestClient> {
    const client = new TestClient(url);
    await new Promise((resolve) => client.socket.once('open', resolve));
    return client;
  }

  send(...frame: unknown[]): void {
    this.socket.send(JSON.stringify(frame));
  }

  /** The rest of the next frame of this type. */
  // biome-ignore lint/suspicious/noExplicitAny: tests look into frames of all kinds
  async next(type: string): Promise<any[]> {
    for (;;) {
      const position = this.received.findIndex((frame) => frame[0] === type);
      const [frame] = position < 0 ? [] : this.received.splice(position, 1);
      if (frame) return frame.slice(1);
      await new Promise<void>((resolve) => {
        this.wake = resolve;
      });
    }
  }

  /** What the relay has stored, in the order in which it comes. */
  async find(filter: Filter): Promise<Event[]> {
    this.send('REQ', 'find', filter);
    await this.next('EOSE');
    const events = this.received.filter(([type, id]) => type === 'EVENT' && id === 'find');
    this.received = this.received.filter((frame) => !events.includes(frame));
    return events.map((frame) => frame[2] as Event);
  }

  async publish(event: Event): Promise<{ isAccepted: boolean; message: string }> {
    this.send('EVENT', event);
    const [, isAccepted, message] = await this.next('OK');
    return { isAccepted, message };
  }
}
