import type { Message } from '../../../../nostr/Message.ts';
import type { Signer } from '../../../../nostr/Signer.ts';
import type { RunningWork } from '../../thread/RunningWork.ts';
import type { AboutRelays } from '../AboutRelays.ts';
import type { EventCache } from '../EventCache.ts';

export interface ConnectNeeds {
  openSocket(url: string): Promise<WebSocket>;
  readFrames(frames: string[]): Promise<Message[]>;
  /** For relays that want to know who the user is. */
  readonly signer: Signer;
  readonly eventCache: EventCache;
  readonly aboutRelays: AboutRelays;
  readonly work: RunningWork;
}
