import type { Event } from './Event.ts';

/**
 * Signs and decrypts with the user's key, which is on this device, in another app, or with a remote signer.
 * If there is no answer, a method fails and may succeed later. After a refusal it fails with `Unreadable`. `encrypt…`
 * never returns the plain text.
 */
export interface Signer {
  readonly publicKey: string;
  signEvent(event: Event): Promise<Event>;
  encryptNip04(text: string, peer: string): Promise<string>;
  decryptNip04(payload: string, peer: string): Promise<string>;
  encryptNip44(text: string, peer: string): Promise<string>;
  decryptNip44(payload: string, peer: string): Promise<string>;
  /** Returns the event inside, whose author has been checked. */
  openGiftWrap(wrap: Event): Promise<Event>;
  /** Called at logout, for signers that have a connection. */
  close?(): Promise<void>;
}
