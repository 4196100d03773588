/**
 * People who were invited with a commit that does not count are in an epoch where nobody answers. The maker of the
 * commit invites them again. If the maker has been removed, the invited people are removed from that epoch instead.
 */
import { bytesToHex } from '@noble/hashes/utils.js';
import { adminsOf } from './commitRule.ts';
import type { EngineParts } from './EngineParts.ts';
import { departuresAt, type Epoch, lineOf } from './epochs.ts';
import type { Group } from './Group.ts';
import { type Leaf, leafAt, memberAt, membersOf, newcomers } from './members.ts';
import { lostCommits, prepareCommit, waitingCommit, withSettled } from './ownCommits.ts';

/**
 * The most answers to such invitations. A removed admin could go on inviting people into older epochs, and the others
 * would answer each time.
 */
const MOST = 8;

/**
 * Takes back the user's own invitations if the user was removed. Otherwise the first admin takes back those of other
 * removed members, who may never hear that they were removed.
 */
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

/** Takes back the invitations of removed members. Only admins can do this. */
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
 * Whether this removal would make the epochs before it count, since the rank of its maker decides (see `followerOf`). A
 * removed member could have prepared epochs that need only this, and would be back in the group.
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
