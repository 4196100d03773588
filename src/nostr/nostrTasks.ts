import type { Event } from './Event.ts';
import { Nip4 } from './encryption/Nip4.ts';
import { Nip44 } from './encryption/Nip44.ts';
import { isValid } from './isValid.ts';
import { type Message, readFrames } from './readFrames.ts';
import { getPublicKey, sign } from './secp256k1.ts';

/**
 * What a worker does for this folder. Everything is plain data, the keys among the arguments, and nothing is kept
 * between two calls: so a worker may be started anew at any time.
 */
export interface NostrTasks {
  /** One message for each frame, in the same order. Events are genuine. */
  readFrames(texts: string[]): Promise<Message[]>;
  /** For events that came another way than from a relay. */
  areValid(events: Event[]): Promise<boolean[]>;
  getPublicKey(privateKey: string): Promise<string>;
  signEvent(event: Event, privateKey: string): Promise<Event>;
  encryptNip04(text: string, peer: string, privateKey: string): Promise<string>;
  decryptNip04(payload: string, peer: string, privateKey: string): Promise<string>;
  encryptNip44(text: string, peer: string, privateKey: string): Promise<string>;
  decryptNip44(payload: string, peer: string, privateKey: string): Promise<string>;
}

/** For workers and tests: everybody else imports the type only. */
export const nostrTasks: NostrTasks = {
  readFrames: async (texts) => readFrames(texts),
  areValid: async (events) => events.map(isValid),
  getPublicKey: async (privateKey) => getPublicKey(privateKey),
  signEvent: async (event, privateKey) => ({ ...event, sig: sign(event.id, privateKey) }),
  encryptNip04: async (...values) => Nip4.encrypt(...values),
  decryptNip04: async (...values) => Nip4.decrypt(...values),
  encryptNip44: async (...values) => Nip44.encrypt(...values),
  decryptNip44: async (...values) => Nip44.decrypt(...values),
};
