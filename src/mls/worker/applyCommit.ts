import {
  type CiphersuiteImpl,
  type ClientState,
  emptyPskIndex,
  type PrivateMessage,
  type Proposal,
  processPrivateMessage,
} from 'ts-mls';
import { Unreadable } from '../../nostr/Unreadable.ts';
import { areLeavesInOrder, judgeCommit, removedBy, type Verdict } from './commitRule.ts';
import type { Departure } from './epochs.ts';
import { leavesOf, memberAt, ownerOf } from './members.ts';
import { MOST_PLACES } from './WelcomeMessage.ts';

export interface Applied {
  removed: string[];
  hasAdded: boolean;
  /** The user is removed only to come in again with other keys, for which an invitation is on its way. */
  isInvitation: boolean;
  /** Missing when the user has been removed. */
  entered: ClientState | undefined;
}

/**
 * Returns nothing when the commit removes a member whose departure has not arrived here yet. Fails when it breaks a
 * rule.
 */
export async function applyCommit(
  state: ClientState,
  message: PrivateMessage,
  departures: readonly Departure[],
  suite: CiphersuiteImpl,
): Promise<Applied | undefined> {
  let verdict = 'refused' as Verdict;
  let removed: string[] = [];
  let added: string[] = [];
  let isMember = true;
  const result = await processPrivateMessage(state, message, emptyPskIndex, suite, (incoming) => {
    if (incoming.kind === 'commit' && incoming.senderLeafIndex !== undefined) {
      const proposals = incoming.proposals.map(({ proposal }) => proposal);
      verdict = judgeCommit(state, departures, incoming.senderLeafIndex, proposals);
      removed = removedBy(state, proposals);
      added = addedBy(proposals);
      isMember = !proposals.some((proposal) => removesLeaf(proposal, state.privatePath.leafIndex));
    }
    // The library overlooks that the user is removed when somebody else gets the same leaf.
    return verdict === 'counts' && isMember ? 'accept' : 'reject';
  });
  if (verdict === 'departure not seen yet') return undefined;
  const { newState } = result;
  // Each change of a group takes as long as the group is large, and an admin's program could bring in thousands.
  if (newState.ratchetTree.length > MOST_PLACES)
    throw new Unreadable('The group is larger than any can be');
  if (verdict === 'refused' || !areLeavesInOrder(state, removed, leavesOf(newState))) {
    throw new Unreadable('Nobody may change the group like this');
  }
  const isInvitation = !isMember && added.includes(memberAt(state, state.privatePath.leafIndex));
  const entered = isMember ? newState : undefined;
  return { removed, hasAdded: added.length > 0, isInvitation, entered };
}

function addedBy(proposals: Proposal[]): string[] {
  return proposals.flatMap((proposal) =>
    proposal.proposalType === 'add' ? [ownerOf(proposal.add.keyPackage.leafNode)] : [],
  );
}

function removesLeaf(proposal: Proposal, leaf: number): boolean {
  return proposal.proposalType === 'remove' && proposal.remove.removed === leaf;
}
