import { bytesToHex } from '@noble/hashes/utils.js';
import type { ClientState, Proposal } from 'ts-mls';
import type { Departure } from './epochs.ts';
import { decodeGroupData, groupDataOf } from './groupData.ts';
import { idOf, type Leaf, leavesOf, memberAt, membersOf } from './members.ts';

export type Verdict = 'counts' | 'departure not seen yet' | 'refused';

/** Admins change the members and the group's data. Other members only remove those who said that they leave. */
export function judgeCommit(
  state: ClientState,
  departures: readonly Departure[],
  committer: number,
  proposals: readonly Proposal[],
): Verdict {
  if (adminsOf(state).includes(memberAt(state, committer))) {
    return proposals.every((proposal) => isForAdmins(state, proposal)) ? 'counts' : 'refused';
  }
  const removed = removedBy(state, proposals);
  const isRemovalOnly = removed.length > 0 && removed.length === proposals.length;
  if (!isRemovalOnly) return 'refused';
  const hasLeft = (member: string) =>
    departures.some((departure) => departure.member === member && departure.isKnownToAll);
  return removed.every(hasLeft) ? 'counts' : 'departure not seen yet';
}

function isForAdmins(state: ClientState, proposal: Proposal): boolean {
  switch (proposal.proposalType) {
    case 'add':
    case 'remove':
      return true;
    case 'group_context_extensions': {
      const data = decodeGroupData(proposal.groupContextExtensions.extensions);
      return data.nostr_group_id === groupDataOf(state).nostr_group_id;
    }
    default:
      return false;
  }
}

/** The admins who are in the group. Its data may still name some who were removed. */
export function adminsOf(state: ClientState): string[] {
  const members = membersOf(state);
  return groupDataOf(state).admin_pubkeys.filter((admin) => members.includes(admin));
}

/** The keys with which the admins sign in the group, in the order of their list. */
export function adminKeysOf(state: ClientState): string[] {
  const leaves = leavesOf(state);
  return adminsOf(state).flatMap((admin) =>
    leaves.flatMap((leaf) => (leaf.member === admin ? [bytesToHex(leaf.signatureKey)] : [])),
  );
}

/**
 * The departures of people who are in the group. In a rival epoch somebody else may have left under a member's name.
 */
export function leavingFrom(state: ClientState, departures: readonly Departure[]): Departure[] {
  const ids = leavesOf(state).map(idOf);
  return departures.filter(({ leaver }) => ids.some((id) => id.startsWith(leaver)));
}

export function removedBy(state: ClientState, proposals: readonly Proposal[]): string[] {
  const removed = proposals.flatMap((proposal) =>
    proposal.proposalType === 'remove' ? [proposal.remove.removed] : [],
  );
  return leavesOf(state)
    .filter((leaf) => removed.includes(leaf.index))
    .map((leaf) => leaf.member);
}

/** Each member has one leaf, and a leaf that stays keeps its owner. */
export function areLeavesInOrder(before: ClientState, removed: string[], after: Leaf[]): boolean {
  const members = new Set(after.map((leaf) => leaf.member));
  if (members.size < after.length) return false;
  const owners = new Map(after.map((leaf) => [leaf.index, leaf.member]));
  return leavesOf(before).every(
    ({ index, member }) => removed.includes(member) || owners.get(index) === member,
  );
}
