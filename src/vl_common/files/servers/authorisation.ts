import { utf8ToBytes } from '@noble/hashes/utils.js';
import { base64url } from '@scure/base';
import { Event, type EventDraft } from '../../../nostr/Event.ts';
import type { Signer } from '../../../nostr/Signer.ts';

/** Returns the header that tells a server who sends the request. */
export async function authorisation(
  draft: EventDraft,
  signer: Signer,
): Promise<{ Authorization: string }> {
  const event = await Event.from(draft, signer);
  const json = utf8ToBytes(JSON.stringify(Event.toJson(event)));
  return { Authorization: `Nostr ${base64url.encode(json)}` };
}
