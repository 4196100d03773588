import { parseJson } from '../../nostr/checked.ts';
import { Event } from '../../nostr/Event.ts';
import { Unreadable } from '../../nostr/Unreadable.ts';
import { isValid } from '../../nostr/worker/isValid.ts';
import type { GroupNotes } from './GroupNotes.ts';

/** What a member has written to this group. Its author must be the member whose key encrypted it. */
export function readInnerEvent(
  bytes: Uint8Array,
  sender: string,
  { mustSign, nostrGroupId }: Pick<GroupNotes, 'mustSign' | 'nostrGroupId'>,
): Event {
  const event = Event.fromJson(parseJson(new TextDecoder().decode(bytes)));
  if (event.pubkey !== sender) throw new Unreadable('A member writes under the name of another');
  if (event.tags.some(([name, group]) => name === 'h' && group !== nostrGroupId)) {
    throw new Unreadable('The message was written to another group');
  }
  if (event.sig) {
    if (!isValid(event)) throw new Unreadable('The signature of the message is wrong');
    return event;
  }
  if (mustSign.includes(sender)) {
    throw new Unreadable('The message is not signed, and nothing else proves who wrote it');
  }
  return { ...event, id: Event.processEventId(event) };
}
