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

  /** Whether a relay refuses only as long as it does not know who asks. */
  authRequired(message: string): boolean {
    return message.includes('auth-required:');
  },
};
