/** How a relay learns who the user is: https://github.com/nostr-protocol/nips/blob/master/42.md */
import { Event } from '../Event.ts';
import type { Signer } from '../Signer.ts';
import { RELAY_AUTHENTICATION as AUTHENTICATION } from '../signedKinds.ts';

export const Nip42 = {
  encode(
    { challenge, relay }: { challenge: string; relay: string },
    signer: Signer,
  ): Promise<Event> {
    const tags = [
      ['relay', relay],
      ['challenge', challenge],
    ];
    return Event.from({ kind: AUTHENTICATION, tags }, signer);
  },

  /** Returns whether a relay refuses something only until it knows who the user is. */
  authRequired(message: string): boolean {
    return message.includes('auth-required:');
  },
};
