import { bytesToHex } from '@noble/hashes/utils.js';
import type { CiphersuiteImpl, ClientState } from 'ts-mls';
import { currentUnixTimestampSeconds } from '../../nostr/currentUnixTimestampSeconds.ts';
import { adminKeysOf } from './commitRule.ts';
import type { Epoch } from './epochs.ts';
import type { GroupNotes } from './GroupNotes.ts';
import { groupDataOf } from './groupData.ts';
import { conversationKeyOf, exporterSecretOf } from './groupEvent.ts';

/** Returns the first epoch that this device knows on one way of the group. It began at `startedAt`. */
export async function firstEpoch(
  state: ClientState,
  startedAt: number,
  suite: CiphersuiteImpl,
): Promise<Epoch> {
  return {
    id: bytesToHex(state.confirmationTag),
    number: Number(state.groupContext.epoch),
    startedAt,
    learntAt: currentUnixTimestampSeconds(),
    conversationKey: conversationKeyOf(await exporterSecretOf(state, suite)),
    adminKeys: adminKeysOf(state),
    departures: [],
  };
}

export function firstNotes(
  first: Epoch,
  state: ClientState,
  others: Pick<GroupNotes, 'mustSign'> & Partial<GroupNotes>,
): GroupNotes {
  return {
    nostrGroupId: groupDataOf(state).nostr_group_id,
    epochs: [first],
    latestDate: first.startedAt,
    ownCommits: [],
    invitations: [],
    isMissingEvents: false,
    ...others,
  };
}
