/**
 * Whoever was invited with a commit that does not count is in an epoch where nobody answers. Its maker brings them in
 * anew, but not after being removed: then the invited are removed, too, where they are.
 */
import { bytesToHex } from '@noble/hashes/utils.js';
import { adminsOf } from './commitRule.ts';
import type { EngineParts } from './EngineParts.ts';
import { departuresAt, type Epoch, lineOf } from './epochs.ts';
import type { Group } from './Group.ts';
import { type Leaf, leafAt, memberAt, membersOf, newcomers } from './members.ts';
import { lostCommits, prepareCommit, waitingCommit, withSettled } from './ownCommits.ts';

/** Whoever was removed could go on inviting people into older epochs, and have the others answer each time. */
const MOST = 8;

/** The user's own, or, when it is this device's turn, those of others: they may never hear that they were removed. */
export async function takeBackInvitations(group: Group, parts: EngineParts): Promise<void> {
  if (!group.isMember) return takeBackOwn(group, parts);
  const state = await group.state();
  const isFirstAdmin = adminsOf(state)[0] === memberAt(state, state.privatePath.leafIndex);
  if (isFirstAdmin) await takeBackOthers(group, parts);
}

async function takeBackOwn(group: Group, parts: EngineParts): Promise<void> {
  const { notes } = group;
  const lost = lostCommits(notes).filter((commit) => commit.hasAdded && !commit.isFromEarlierStay);
  const astray = notes.epochs.find((epoch) => lost.some(({ id }) => id === epoch.id));
  if (!astray) return;
  group.notes = withSettled(
    notes,
    lost.map(({ id }) => id),
  );
  const invited = lost.flatMap(({ change }) => change.add.map(({ member }) => member));
  const last = lineOf(notes.epochs, astray).at(-1);
  if (!last?.conversationKey) return;
  const members = membersOf(await group.state(last.id));
  const remove = invited.filter((member) => members.includes(member));
  if (remove.length) await prepareCommit(group, { add: [], remove }, parts, last);
}

/** Does nothing for somebody who is no admin. */
export async function takeBackOthers(group: Group, parts: EngineParts): Promise<void> {
  if (!group.isMember || waitingCommit(group)) return;
  const { epochs, ownCommits } = group.notes;
  const line = lineOf(epochs);
  const lost = epochs.filter((epoch) => epoch.commit?.hasAdded && !line.includes(epoch));
  const isOnLine = (id: string) => line.some((epoch) => epoch.id === id);
  const answers = ownCommits.filter(({ follows }) => !isOnLine(follows));
  if (!lost.length || answers.length >= MOST) return;
  const members = await group.members();
  for (const astray of lost) {
    const last = lineOf(epochs, astray).at(-1);
    const isMakerIn = members.includes(astray.commit?.committer ?? '');
    if (isMakerIn || !last?.conversationKey) continue;
    const there = await group.state(last.id);
    const invited = await invitedWith(astray, group);
    const remove = membersOf(there).filter(
      (member) => invited.includes(member) && !members.includes(member),
    );
    const me = leafAt(there, there.privatePath.leafIndex);
    const canRemove = adminsOf(there).includes(me.member);
    if (!remove.length || !canRemove || wouldCount(remove, me, last, epochs)) continue;
    return prepareCommit(group, { add: [], remove }, parts, last);
  }
}

async function invitedWith({ id, commit }: Epoch, group: Group): Promise<string[]> {
  const isKnown = group.notes.epochs.some((epoch) => epoch.id === commit?.follows);
  return isKnown ? newcomers(await group.state(commit?.follows), await group.state(id)) : [];
}

/**
 * An admin's change gives weight to the way that it is made on. Whoever was removed could have prepared one that needs
 * only this to count, and be back in the group.
 */
function wouldCount(remove: string[], me: Leaf, last: Epoch, epochs: readonly Epoch[]): boolean {
  const departures = departuresAt(last, epochs).map(({ member }) => member);
  const removal: Epoch = {
    id: '',
    number: last.number + 1,
    startedAt: last.startedAt,
    departures: [],
    commit: {
      follows: last.id,
      committer: me.member,
      signatureKey: bytesToHex(me.signatureKey),
      createdAt: last.startedAt,
      removed: [...remove, ...departures],
      hasAdded: false,
      hasRenamed: false,
      isInvitation: false,
    },
  };
  return lineOf([...epochs, removal]).includes(removal);
}
