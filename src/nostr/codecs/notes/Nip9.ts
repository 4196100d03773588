/** Deletions: https://github.com/nostr-protocol/nips/blob/master/09.md */
import { Event } from '../../Event.ts';
import type { Signer } from '../../Signer.ts';
import * as signedKinds from '../../signedKinds.ts';
import { allValues } from '../reading.ts';

export const DELETION = signedKinds.DELETION;

export const Nip9 = {
  encode({ eventIds }: { eventIds: string[] }, signer: Signer): Promise<Event> {
    return Event.from({ kind: DELETION, tags: Nip9.toTags(eventIds) }, signer);
  },

  toTags(eventIds: readonly string[]): string[][] {
    return eventIds.map((id) => ['e', id]);
  },

  tagsToList(tags: string[][]): string[] {
    return allValues(tags, 'e');
  },
};
