import type { Event } from './Event.ts';
import type { Message } from './Message.ts';

/**
 * What a worker does for the protocol: everything that computes with keys. All of it is plain data, the keys among the
 * arguments, and nothing is kept between two calls: so a worker may be started anew at any time.
 */
export interface NostrTasks {
  /** One message for each frame, in the same order. */
  readFrames(frames: string[]): Promise<Message[]>;
  /** For events that came another way than from a relay. */
  isValid(event: Event): Promise<boolean>;
  getPublicKey(privateKey: string): Promise<string>;
  /** A private key that only the owners of these two keys can compute. */
  shareSecret(privateKey: string, peer: string): Promise<string>;
  signEvent(event: Event, privateKey: string): Promise<Event>;
  encryptNip04(text: string, peer: string, privateKey: string): Promise<string>;
  decryptNip04(payload: string, peer: string, privateKey: string): Promise<string>;
  encryptNip44(text: string, peer: string, privateKey: string): Promise<string>;
  decryptNip44(payload: string, peer: string, privateKey: string): Promise<string>;
  wrapEvent(event: Event, wrapping: Wrapping): Promise<Event>;
  /** One answer for each wrap, in the same order. */
  openGiftWraps(wraps: Event[], privateKey: string): Promise<Opened[]>;
}

export interface Wrapping {
  receiver: string;
  /** Now, when it is left out. */
  createdAt?: number;
  /** Signs the wrap. A new key, when it is left out. */
  privateKey?: string;
}

export type Opened = { event: Event } | { unreadable: string };
