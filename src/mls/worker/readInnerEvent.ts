import { parseJson } from '../../nostr/checked.ts';
import { allValues } from '../../nostr/codecs/reading.ts';
import { Event } from '../../nostr/Event.ts';
import { PRIVATE_FILE } from '../../nostr/signedKinds.ts';
import { Unreadable } from '../../nostr/Unreadable.ts';
import { isValid } from '../../nostr/worker/isValid.ts';
import type { Group } from './Group.ts';

/**
 * Reads what a member has written. Fails when it was written to another group or not to `reader`, or when its author is
 * not the member whose key encrypted it.
 */
export function readInnerEvent(
  bytes: Uint8Array,
  sender: string,
  reader: string,
  { id, notes: { mustSign, nostrGroupId } }: Pick<Group, 'id' | 'notes'>,
): Event {
  const event = Event.fromJson(parseJson(new TextDecoder().decode(bytes)));
  if (event.pubkey !== sender) throw new Unreadable('A member writes under the name of another');
  // Signals of calls name the group by its own id.
  const names = [nostrGroupId, id];
  if (event.tags.some(([name, group = '']) => name === 'h' && !names.includes(group))) {
    throw new Unreadable('The message was written to another group');
  }
  // A file names the people who may see it, and no group.
  if (event.kind === PRIVATE_FILE && !allValues(event.tags, 'p').includes(reader)) {
    throw new Unreadable('The file was sent to others');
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
