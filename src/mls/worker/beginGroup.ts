import type { ClientState } from 'ts-mls';
import type { EngineParts } from './EngineParts.ts';
import { Group } from './Group.ts';
import type { GroupNotes } from './GroupNotes.ts';
import { groupDataOf } from './groupData.ts';
import { conversationKeyOf, exporterSecretOf } from './groupEvent.ts';

export const FIRST_EPOCH = 'first';

interface Beginning {
  state: ClientState;
  /** When the group got into this state. */
  startedAt: number;
  mustSign: GroupNotes['mustSign'];
  invitations?: GroupNotes['invitations'];
  earlier?: Group | undefined;
}

/** A group in the first epoch that this device knows of it. */
export async function beginGroup(
  { state, startedAt, mustSign, invitations = [], earlier }: Beginning,
  { suite, table }: EngineParts,
): Promise<Group> {
  const conversationKey = conversationKeyOf(await exporterSecretOf(state, suite));
  const number = Number(state.groupContext.epoch);
  const notes = {
    nostrGroupId: groupDataOf(state).nostr_group_id,
    epochs: [{ id: FIRST_EPOCH, number, startedAt, conversationKey, departures: [] }],
    latestDate: startedAt,
    ownCommits: [],
    invitations,
    mustSign,
    isMissingEvents: false,
  };
  return Group.begin(table, notes, state, earlier);
}
