/** What a relay says about itself: https://github.com/nostr-protocol/nips/blob/master/11.md */
import { asObject } from '../../../nostr/checked.ts';
import { isValidPubKey } from '../../../nostr/isValidPubKey.ts';
import type { CoreNeeds } from '../../CoreNeeds.ts';
import type { RunningWork } from '../thread/RunningWork.ts';

/** In milliseconds. */
const PATIENCE = 5000;

/** Returns the key with which the relay signs its own events, or nothing if it names none. */
export async function fetchRelayKey(
  relay: string,
  { needs, work }: { needs: Pick<CoreNeeds, 'httpFetch'>; work: RunningWork },
): Promise<string | undefined> {
  const signal = AbortSignal.any([work.signal, AbortSignal.timeout(PATIENCE)]);
  const headers = { Accept: 'application/nostr+json' };
  try {
    const response = await needs.httpFetch(relay.replace(/^ws/i, 'http'), { headers, signal });
    const { pubkey } = asObject(await response.json());
    return typeof pubkey === 'string' && isValidPubKey(pubkey) ? pubkey.toLowerCase() : undefined;
  } catch {
    return undefined; // many relays have no such document, or none for web pages
  }
}
