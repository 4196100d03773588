import type { SimpleGroups } from '../../../nostr/codecs/lists/Nip51.ts';

/** An entry of the user's list: a relay, an apostrophe and the id of a group there. */
export function getHostAndGroupId(entry: string): SimpleGroups {
  const apostrophe = entry.indexOf("'");
  const relay = entry.slice(0, Math.max(0, apostrophe));
  const isAddress = !relay || /^wss?:\/\//i.test(relay);
  return { groupId: entry.slice(apostrophe + 1), relay: isAddress ? relay : `wss://${relay}` };
}
