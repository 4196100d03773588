import { hexToBytes } from '@noble/hashes/utils.js';
import type { ClientState } from 'ts-mls';
import type { GroupAnswer } from '../MlsEngine.ts';
import { groupDataOf } from './groupData.ts';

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
