import type { CiphersuiteImpl, ClientState } from 'ts-mls';
import { adminKeysOf } from './commitRule.ts';
import type { GroupNotes } from './GroupNotes.ts';
import { groupDataOf } from './groupData.ts';
import { conversationKeyOf, exporterSecretOf } from './groupEvent.ts';

export const FIRST_EPOCH = 'first';

interface Beginning extends Pick<GroupNotes, 'mustSign' | 'inviters'> {
  state: ClientState;
  /** When the group got into this state. */
  startedAt: number;
  invitations?: GroupNotes['invitations'];
}

/** Of a group in the first epoch that this device knows of it. */
export async function firstNotes(
  { state, startedAt, mustSign, inviters, invitations = [] }: Beginning,
  suite: CiphersuiteImpl,
): Promise<GroupNotes> {
  const first = {
    id: FIRST_EPOCH,
    number: Number(state.groupContext.epoch),
    startedAt,
    conversationKey: conversationKeyOf(await exporterSecretOf(state, suite)),
    adminKeys: adminKeysOf(state),
    departures: [],
  };
  return {
    nostrGroupId: groupDataOf(state).nostr_group_id,
    epochs: [first],
    latestDate: startedAt,
    ownCommits: [],
    invitations,
    mustSign,
    inviters,
    isMissingEvents: false,
  };
}
