import type { EventJson } from '../src/nostr/Event.ts';
import { StoredRelay } from './StoredRelay.ts';

// The first message holds the events, every other one is a frame.
let relay: StoredRelay | undefined;

addEventListener('message', ({ data }: MessageEvent<EventJson[] | string>) => {
  if (typeof data === 'string') relay?.answer(data, (frame) => postMessage(frame));
  else relay = new StoredRelay(data);
});
