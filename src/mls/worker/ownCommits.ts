import { equalBytes } from '@noble/ciphers/utils.js';
import { hexToBytes } from '@noble/hashes/utils.js';
import {
  type CiphersuiteImpl,
  type ClientState,
  createCommit,
  encodeMlsMessage,
  type Proposal,
} from 'ts-mls';
import { consumeRatchet } from 'ts-mls/secretTree.js';
import { adminsOf, firstToStay, judgeCommit, removedBy } from './commitRule.ts';
import type { EngineParts } from './EngineParts.ts';
import type { Group } from './Group.ts';
import { type Change, NO_CHANGE, nextDate } from './GroupNotes.ts';
import { newSigningKey, sealGroupEvent } from './groupEvent.ts';
import { readKeyPackage } from './KeyPackages.ts';
import { type Leaf, leavesOf, memberAt } from './members.ts';
import { refuseTooLarge, startExtension } from './welcome.ts';

/** Makes a commit that waits for the relay, and gives its bytes. The group stays in its epoch. */
export async function prepareCommit(
  group: Group,
  change: Change,
  { keyPackages, suite }: EngineParts,
): Promise<Uint8Array> {
  const { epoch, notes } = group;
  const state = await group.state();
  const { leafIndex } = state.privatePath;
  const members = change.add.map(({ member }) => member);
  const added = await keyPackages.checkAll(
    change.add.map(({ keyPackage }) => keyPackage),
    members,
  );
  const isByAdmin = adminsOf(state).includes(memberAt(state, leafIndex));
  const leaving = epoch.departures.filter(({ isKnownToAll }) => isKnownToAll || isByAdmin);
  const gone = [...change.remove, ...members, ...leaving.map(({ member }) => member)];
  const proposals: Proposal[] = [
    ...removals(state, gone),
    ...added.map((keyPackage): Proposal => ({ proposalType: 'add', add: { keyPackage } })),
  ];
  if (!proposals.length) throw new Error('None of them is in the group');
  if (judgeCommit(state, epoch.departures, leafIndex, proposals) !== 'counts') {
    throw new Error('Only an admin of the group can do this');
  }

  const signingKey = newSigningKey();
  const createdAt = nextDate(notes);
  const made = await createCommit(
    { state, cipherSuite: suite },
    {
      extraProposals: proposals,
      ratchetTreeExtension: true,
      groupInfoExtensions: [startExtension(createdAt)],
      // Otherwise every member could send the commit in another event, whose date makes it count before others.
      authenticatedData: hexToBytes(signingKey.public),
    },
  );
  const source = signingKey.public;
  if (made.welcome) {
    refuseTooLarge(made.welcome);
    group.putWelcome(source, made.welcome);
  }
  group.putOutcome(source, made.newState);
  group.useKeys(await withoutNextCommitKey(state, suite));

  const bytes = encodeMlsMessage(made.commit);
  const { conversationKey } = epoch;
  const address = { nostrGroupId: notes.nostrGroupId, conversationKey };
  const ownCommit = {
    epoch: epoch.number,
    pubkey: source,
    removed: removedBy(state, proposals),
    hasAdded: added.length > 0,
    change,
    invitations: members.map((member, position) => ({
      member,
      source,
      position,
      epoch: epoch.number + 1,
    })),
    event: sealGroupEvent(address, bytes, { signingKey, createdAt }),
  };
  group.notes = {
    ...notes,
    ownCommits: [...notes.ownCommits, ownCommit],
    toRepeat: NO_CHANGE,
  };
  return bytes;
}

/** What this device has to change without being asked: what it lost, and members who left. */
export async function dueChange(group: Group): Promise<Change | undefined> {
  const { notes, epoch } = group;
  const isBusy = notes.ownCommits.some(({ event }) => event);
  const isNothingDue = isEmpty(notes.toRepeat) && !epoch.departures.length;
  if (!group.isMember || isBusy || isNothingDue) return undefined;
  const state = await group.state();
  const leaves = leavesOf(state);
  const me = memberAt(state, state.privatePath.leafIndex);
  const admins = adminsOf(state);
  const toRepeat = admins.includes(me) ? stillToDo(notes.toRepeat, leaves) : NO_CHANGE;
  if (!isEmpty(toRepeat)) return toRepeat;

  const leaving = epoch.departures.filter(({ member }) =>
    leaves.some((leaf) => leaf.member === member),
  );
  const knownToAll = leaving.filter(({ isKnownToAll }) => isKnownToAll);
  const isFirst = knownToAll.length > 0 && firstToStay(leaves, namesOf(knownToAll))?.member === me;
  const adminLeaves = leaves.filter(({ member }) => admins.includes(member));
  const isFirstAdmin =
    leaving.length > knownToAll.length && firstToStay(adminLeaves, namesOf(leaving))?.member === me;
  return isFirst || isFirstAdmin ? NO_CHANGE : undefined;
}

function isEmpty({ add, remove }: Change): boolean {
  return !add.length && !remove.length;
}

function namesOf(departures: { member: string }[]): string[] {
  return departures.map(({ member }) => member);
}

/** The commit that counted may have done the same. */
function stillToDo({ add, remove }: Change, leaves: Leaf[]): Change {
  const isIn = (member: string, keyPackage: string) => {
    const { signaturePublicKey } = readKeyPackage(keyPackage).leafNode;
    return leaves.some(
      (leaf) => leaf.member === member && equalBytes(leaf.signatureKey, signaturePublicKey),
    );
  };
  return {
    add: add.filter(({ member, keyPackage, isAstray }) => isAstray || !isIn(member, keyPackage)),
    remove: remove.filter((member) => leaves.some((leaf) => leaf.member === member)),
  };
}

/** The user's own leaf excepted, which others have to remove. */
function removals(state: ClientState, members: string[]): Proposal[] {
  return leavesOf(state)
    .filter(
      ({ index, member }) => index !== state.privatePath.leafIndex && members.includes(member),
    )
    .map(({ index }) => ({ proposalType: 'remove', remove: { removed: index } }));
}

/** The library goes on in the next epoch only: should the commit not count, the same key would be used again. */
async function withoutNextCommitKey(
  state: ClientState,
  suite: CiphersuiteImpl,
): Promise<ClientState> {
  const position = state.privatePath.leafIndex * 2;
  const { newTree } = await consumeRatchet(state.secretTree, position, 'commit', suite);
  return { ...state, secretTree: newTree };
}
