import type { Event } from './Event.ts';

/**
 * Whoever holds the user's key: this device, an app on it, or a remote signer.
 * No answer is an error that may pass; a definite no is an `Unreadable`. Nothing is ever given back unencrypted.
 */
export interface Signer {
  readonly publicKey: string;
  signEvent(event: Event): Promise<Event>;
  encryptNip04(text: string, peer: string): Promise<string>;
  decryptNip04(payload: string, peer: string): Promise<string>;
  encryptNip44(text: string, peer: string): Promise<string>;
  decryptNip44(payload: string, peer: string): Promise<string>;
  /** The event inside, which is from whom it says it is from. */
  openGiftWrap(wrap: Event): Promise<Event>;
  /** At logout, for those who are connected with somebody. */
  close?(): Promise<void>;
}
