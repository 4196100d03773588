/*
 * Stands in for a network socket by passing frames to and from a worker, which gets the events
 * once, as JSON.
 */
import { Event } from '../src/nostr/Event.ts';

/** For `openSocket`: a relay in a thread of its own, which holds these events. */
export function openRelay(events: Event[]): () => Promise<WebSocket> {
  const relay = new Worker(new URL('./relayWorker.ts', import.meta.url), { type: 'module' });
  relay.postMessage(events.map(Event.toJson));
  return async () => {
    const socket = {
      readyState: WebSocket.OPEN as number,
      onopen: () => {},
      onmessage: (_message: { data: string }) => {},
      onclose: () => {},
      send: (frame: string) => relay.postMessage(frame),
      close() {
        this.readyState = WebSocket.CLOSED;
      },
    };
    // Replaces the handler of an earlier socket, so frames go to the newest one.
    relay.onmessage = ({ data }) => socket.onmessage({ data });
    // Delayed, so that the caller can set `onopen` first.
    setTimeout(() => socket.onopen());
    return socket as unknown as WebSocket;
  };
}
