import { hexToBytes } from '@noble/hashes/utils.js';
import type { ClientState } from 'ts-mls';
import type { GroupAnswer, ProcessAnswer } from '../MlsEngine.ts';
import { leavingFrom } from './commitRule.ts';
import { departuresAt, type Epoch } from './epochs.ts';
import type { Group } from './Group.ts';
import { groupDataOf } from './groupData.ts';
import { memberChanges } from './members.ts';

export function groupAnswer(state: ClientState, members: string[]): GroupAnswer {
  const { nostr_group_id, name, description, admin_pubkeys } = groupDataOf(state);
  return {
    mls_group_id: { value: { vec: [...state.groupContext.groupId] } },
    epoch: Number(state.groupContext.epoch),
    members,
    nostr_group_data: {
      nostr_group_id: [...hexToBytes(nostr_group_id)],
      name,
      description,
      admin_pubkeys,
    },
  };
}

/** Describes what has changed after the group has gone through the epochs of `way`. */
export async function describeChange(
  group: Group,
  before: string[],
  way: readonly Epoch[],
): Promise<Partial<ProcessAnswer>> {
  // A user who is being invited again stays a member. The other changes are told when they come in.
  const after = group.epoch.commit?.isInvitation ? before : await group.members();
  const renaming = way.findLast(({ commit }) => commit?.hasRenamed)?.commit;
  return {
    ...(await describeNow(group, after)),
    ...memberChanges(before, after),
    ...(renaming && { renamed_by: renaming.committer }),
  };
}

export async function describeNow(group: Group, members: string[]) {
  const { epoch, notes } = group;
  const state = await group.state();
  const leaving = leavingFrom(state, departuresAt(epoch, notes.epochs));
  return {
    group: groupAnswer(state, members),
    leaving_members: leaving.map(({ member }) => member).filter((one) => members.includes(one)),
  };
}
