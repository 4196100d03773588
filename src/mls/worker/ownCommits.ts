import { equalBytes } from '@noble/ciphers/utils.js';
import { hexToBytes } from '@noble/hashes/utils.js';
import {
  type CiphersuiteImpl,
  type ClientState,
  createCommit,
  encodeMlsMessage,
  type Proposal,
} from 'ts-mls';
import { Failure } from '../../platform/Failure.ts';
import { adminsOf, judgeCommit, leavingFrom, removedBy } from './commitRule.ts';
import type { EngineParts } from './EngineParts.ts';
import { type Departure, departuresAt, lineOf } from './epochs.ts';
import type { Group } from './Group.ts';
import {
  type Change,
  type GroupNotes,
  merge,
  NO_CHANGE,
  nextDate,
  type OwnCommit,
} from './GroupNotes.ts';
import { encodeGroupData, groupDataOf } from './groupData.ts';
import { newSigningKey, sealGroupEvent } from './groupEvent.ts';
import { readKeyPackage } from './KeyPackages.ts';
import { type Leaf, leavesOf, memberAt } from './members.ts';
import { consumeRatchet } from './mlsInternals.ts';
import { startExtension } from './openWelcome.ts';
import { welcomeMessage } from './WelcomeMessage.ts';

/** Makes a commit that waits for the relay. The group stays in its epoch. */
export async function prepareCommit(
  group: Group,
  change: Change,
  { keyPackages, suite }: EngineParts,
  epoch = group.epoch,
): Promise<void> {
  const { notes } = group;
  const state = await group.state(epoch.id);
  const { leafIndex } = state.privatePath;
  const members = change.add.map(({ member }) => member);
  const added = await keyPackages.checkAll(
    change.add.map(({ keyPackage }) => keyPackage),
    members,
  );
  const departures = departuresAt(epoch, notes.epochs);
  const gone = [...change.remove, ...members, ...removableOf(state, departures)];
  const proposals: Proposal[] =
    change.name === undefined
      ? [
          ...removals(state, gone),
          ...added.map((keyPackage): Proposal => ({ proposalType: 'add', add: { keyPackage } })),
        ]
      : renaming(state, change.name);
  if (!proposals.length) throw new Error('There is nothing to change');
  if (judgeCommit(state, departures, leafIndex, proposals) !== 'counts') {
    throw new Failure('NotAdminError', 'Only an admin of the group can do this');
  }

  const signingKey = newSigningKey();
  const createdAt = nextDate(notes);
  const made = await createCommit(
    { state, cipherSuite: suite },
    {
      extraProposals: proposals,
      groupInfoExtensions: [startExtension(createdAt)],
      // The key that signs the event. Without it, any member could send the same commit in another event, with an
      // earlier date.
      authenticatedData: hexToBytes(signingKey.public),
    },
  );
  const message = encodeMlsMessage(made.commit);
  const event = sealGroupEvent(group.addressIn(epoch), message, { signingKey, createdAt });
  if (made.welcome) {
    group.putWelcome(event.id, await welcomeMessage(made.welcome, made.newState.ratchetTree));
  }
  group.putState(event.id, made.newState);
  group.useKeys(epoch.id, await withoutNextCommitKey(state, suite));
  const ownCommit: OwnCommit = {
    id: event.id,
    follows: epoch.id,
    removed: removedBy(state, proposals),
    hasAdded: added.length > 0,
    change,
    invitations: members.map((member, position) => ({ member, epoch: event.id, position })),
    event,
    isSettled: epoch.id !== group.epoch.id,
  };
  group.notes = { ...notes, ownCommits: [...notes.ownCommits, ownCommit] };
}

/** The commit that waits for the relay's answer. */
export function waitingCommit({ notes, epoch }: Group): OwnCommit | undefined {
  return notes.ownCommits.find(
    ({ event, follows, isSettled }) => event && (isSettled || follows === epoch.id),
  );
}

/**
 * Returns what this device has to change by itself: own changes that lost against other commits, and the removal of
 * members who left. Only the first member in the tree removes them, so that not all devices do it at once.
 */
export async function dueChange(group: Group): Promise<Change | undefined> {
  const { notes, epoch } = group;
  if (!group.isMember || waitingCommit(group)) return undefined;
  const lost = lostCommits(notes);
  const departures = departuresAt(epoch, notes.epochs);
  if (!lost.length && !departures.length) return undefined;

  const state = await group.state();
  const leaves = leavesOf(state);
  const me = memberAt(state, state.privatePath.leafIndex);
  const admins = adminsOf(state);
  const ofMembers = lost.filter(({ change }) => change.name === undefined);
  const ofName = lost.filter((commit) => !ofMembers.includes(commit));
  for (const commits of [ofMembers, ofName]) {
    group.notes = withSettled(
      group.notes,
      commits.map(({ id }) => id),
    );
    const toRepeat = commits
      .map((commit) => stillToDo(commit, notes, state))
      .reduce(merge, NO_CHANGE);
    const { add, remove, name } = toRepeat;
    const isSomethingLeft = add.length > 0 || remove.length > 0 || name !== undefined;
    if (admins.includes(me) && isSomethingLeft) return toRepeat;
  }

  const leaving = leavingFrom(state, departures);
  const knownToAll = leaving.filter(({ isKnownToAll }) => isKnownToAll);
  const isFirst = knownToAll.length > 0 && firstToStay(leaves, namesOf(knownToAll))?.member === me;
  const adminLeaves = leaves.filter(({ member }) => admins.includes(member));
  const isFirstAdmin =
    leaving.length > knownToAll.length && firstToStay(adminLeaves, namesOf(leaving))?.member === me;
  return isFirst || isFirstAdmin ? NO_CHANGE : undefined;
}

/** Whether somebody has left and is still in the group, though it may not be this device's turn to remove them. */
export async function canRemoveDeparted(group: Group): Promise<boolean> {
  if (!group.isMember || waitingCommit(group)) return false;
  const departures = departuresAt(group.epoch, group.notes.epochs);
  if (!departures.length) return false;
  return removableOf(await group.state(), departures).length > 0;
}

/**
 * The members who have left and whom the user can remove. Admins can remove all of them. Other members can only remove
 * those whose departure is known to all.
 */
function removableOf(state: ClientState, departures: readonly Departure[]): string[] {
  const isAdmin = adminsOf(state).includes(memberAt(state, state.privatePath.leafIndex));
  const leaving = leavingFrom(state, departures);
  return namesOf(leaving.filter(({ isKnownToAll }) => isKnownToAll || isAdmin));
}

function firstToStay(leaves: Leaf[], leaving: readonly string[]): Leaf | undefined {
  return leaves.find((leaf) => !leaving.includes(leaf.member));
}

/** Own commits that lost against others. */
export function lostCommits({ epochs, ownCommits }: GroupNotes): OwnCommit[] {
  const line = new Set(lineOf(epochs).map(({ id }) => id));
  return ownCommits.filter(({ id, isSettled }) => !isSettled && !line.has(id));
}

/** Returns the notes after these commits are done with: their changes are not made again. */
export function withSettled(notes: GroupNotes, settled: string[]): GroupNotes {
  const ownCommits = notes.ownCommits.map((commit) =>
    settled.includes(commit.id) ? { ...commit, isSettled: true, event: undefined } : commit,
  );
  return { ...notes, ownCommits };
}

function namesOf(departures: readonly Departure[]): string[] {
  return departures.map(({ member }) => member);
}

/**
 * The part of a lost change that still has to be made. The commit that counts may have made some of it, and the user
 * may have chosen another name since.
 */
function stillToDo(
  { id, change, isFromEarlierStay }: OwnCommit,
  { epochs, ownCommits }: GroupNotes,
  state: ClientState,
): Change {
  const leaves = leavesOf(state);
  const lastRenaming = ownCommits.findLast((commit) => commit.change.name !== undefined);
  const isNameDone = lastRenaming?.id !== id || change.name === groupDataOf(state).name;
  // Once the relay had the commit, the people it added may have followed the invitation into an epoch that does not
  // count.
  const areAstray = isFromEarlierStay || epochs.some((epoch) => epoch.id === id);
  const isIn = (member: string, keyPackage: string) => {
    const { signaturePublicKey } = readKeyPackage(keyPackage).leafNode;
    return leaves.some(
      (leaf) => leaf.member === member && equalBytes(leaf.signatureKey, signaturePublicKey),
    );
  };
  return {
    add: change.add.filter(({ member, keyPackage }) => areAstray || !isIn(member, keyPackage)),
    remove: change.remove.filter((member) => leaves.some((leaf) => leaf.member === member)),
    name: isNameDone ? undefined : change.name,
  };
}

/**
 * A new name needs a commit of its own. The library encrypts the keys that follow a removal with the group's old data,
 * but decrypts them with the new data.
 */
function renaming(state: ClientState, name: string): Proposal[] {
  const data = groupDataOf(state);
  if (name === data.name) return [];
  const groupContextExtensions = { extensions: encodeGroupData({ ...data, name }) };
  return [{ proposalType: 'group_context_extensions', groupContextExtensions }];
}

/** Removes these members, but never the user: only others can do that. */
function removals(state: ClientState, members: string[]): Proposal[] {
  return leavesOf(state)
    .filter(
      ({ index, member }) => index !== state.privatePath.leafIndex && members.includes(member),
    )
    .map(({ index }) => ({ proposalType: 'remove', remove: { removed: index } }));
}

/**
 * The state without the key that the commit has used. The library deletes it only in the next epoch. If the commit does
 * not count, the same key would be used again.
 */
async function withoutNextCommitKey(
  state: ClientState,
  suite: CiphersuiteImpl,
): Promise<ClientState> {
  const position = state.privatePath.leafIndex * 2;
  const { newTree } = await consumeRatchet(state.secretTree, position, 'commit', suite);
  return { ...state, secretTree: newTree };
}
