import { bytesToHex } from '@noble/hashes/utils.js';
import type { ClientState } from 'ts-mls';
import type { Event } from '../../nostr/Event.ts';
import { isUnreadable, Unreadable } from '../../nostr/Unreadable.ts';
import type { Alongside, GroupAnswer, ProcessAnswer } from '../MlsEngine.ts';
import { adminsOf } from './commitRule.ts';
import type { EngineParts } from './EngineParts.ts';
import { type Epoch, lineOf, withoutOldest } from './epochs.ts';
import { firstEpoch, firstNotes } from './firstNotes.ts';
import { Group } from './Group.ts';
import { believableDate, enteredAnew, type GroupNotes } from './GroupNotes.ts';
import { describeChange, groupAnswer } from './groupAnswer.ts';
import { groupDataOf } from './groupData.ts';
import { membersOf } from './members.ts';
import { openWelcome } from './openWelcome.ts';

interface Invitation {
  state: ClientState;
  first: Epoch;
  /** All members but the inviter: only the inviter's word says who they are. */
  mustSign: string[];
}

export async function joinGroup(
  welcomeEvent: Event,
  parts: EngineParts,
  alongside?: Alongside<GroupAnswer>,
): Promise<GroupAnswer> {
  const { groups } = parts;
  const invitation = await openInvitation(welcomeEvent, parts);
  const { state, first } = invitation;
  const id = bytesToHex(state.groupContext.groupId);
  return groups.inTurn(id, async () => {
    const known = (await groups.find(id))?.copy();
    if (known && isOver(first, known)) return describe(known);
    await refuseLeft(id, first.startedAt, parts);
    const namesake = await groups.idOf(groupDataOf(state).nostr_group_id);
    if (namesake && namesake !== id) throw new Unreadable('The group has the name of another one');
    const group = known ?? begin(invitation, parts);
    const hasEntered = !known || (await tryToEnterAnew(invitation, known));
    const answer = await describe(group);
    await groups.add(group, hasEntered ? await alongside?.(answer) : undefined);
    return answer;
  });
}

/**
 * Returns whether the user has come in. If it is too early for that, messages from there are read all the same: the
 * others may already see the user there.
 */
async function tryToEnterAnew(invitation: Invitation, group: Group): Promise<boolean> {
  const { first } = invitation;
  const verdict = await judgeInviter(group, first);
  if (verdict === 'refused') throw new Unreadable('Only an admin can invite into a group again');
  readFrom(invitation, group);
  const counts = verdict === 'counts';
  if (counts) group.notes = enteredAnew(group.notes, first);
  return counts;
}

/**
 * Follows an invitation that came too early. An admin who invites a member again sends two events, a commit with the
 * removal and the invitation, and the invitation may have arrived first.
 */
export async function followEarlyWelcome(group: Group): Promise<ProcessAnswer | undefined> {
  const { isMember, notes } = group;
  if (isMember) return undefined;
  const since = lastStayOf(group);
  const early = notes.epochs.filter(
    (one) => one.invitedBy && (one.startedAt >= since || isWithoutRemover(one, group)),
  );
  // The latest comes first: an earlier one may lead to an epoch that does not count.
  for (const first of early.toSorted((a, b) => b.startedAt - a.startedAt)) {
    if ((await judgeInviter(group, first)) !== 'counts') continue;
    const before = membersOf(await group.state());
    group.notes = enteredAnew(notes, first);
    const { id, startedAt } = first;
    const news = await describeChange(group, before, lineOf(group.notes.epochs));
    return { event_id: id, created_at: startedAt, ...news, ask_again_since: startedAt };
  }
}

/**
 * Whether the group goes on with the user, but without the admin who has removed them here. A removed admin takes back
 * the invitations that they have just sent, but another admin may have invited the same person.
 */
function isWithoutRemover(first: Epoch, { epoch, notes }: Group): boolean {
  const { commit } = epoch;
  const { epochs } = notes;
  if (!commit || commit.follows !== epochs[0]?.id) return false; // others have been there with the user
  const way = lineOf(epochs, first);
  const isIn = way.at(-1)?.conversationKey !== undefined;
  return isIn && way.some((one) => one.commit?.removed.includes(commit.committer));
}

/** Reads the invitations that earlier versions could not follow yet, and kept as events. */
export async function openEarlyWelcomes(group: Group, parts: EngineParts): Promise<void> {
  const { earlyWelcomes = [], ...notes } = group.notes;
  if (earlyWelcomes.length) group.notes = notes;
  for (const welcome of earlyWelcomes) {
    const invitation = await openInvitation(welcome, parts).catch((error) => {
      if (!isUnreadable(error)) throw error;
    });
    if (invitation && !isOver(invitation.first, group)) readFrom(invitation, group);
  }
}

function begin({ first, mustSign, state }: Invitation, { table }: EngineParts): Group {
  const { invitedBy, ...epoch } = first;
  const inviters = invitedBy ? [invitedBy] : [];
  return Group.begin(table, firstNotes(epoch, state, { mustSign, inviters }), state);
}

function readFrom({ first, mustSign, state }: Invitation, group: Group): void {
  const { notes } = group;
  group.notes = {
    ...notes,
    epochs: withoutOldest([...notes.epochs, first]),
    mustSign: [...new Set([...notes.mustSign, ...mustSign])],
  };
  group.putState(first.id, state);
}

/** Fails for an invitation from before the user left. */
export async function refuseLeft(
  id: string,
  startedAt: number,
  { groups }: EngineParts,
): Promise<void> {
  const leftAt = await groups.lastDateOf(id);
  if (leftAt && leftAt >= startedAt) throw new Unreadable('The user has left this group since');
}

async function openInvitation(welcomeEvent: Event, parts: EngineParts): Promise<Invitation> {
  const { state, startedAt } = await openWelcome(welcomeEvent, parts);
  const invitedBy = welcomeEvent.pubkey;
  const first = { ...(await firstEpoch(state, startedAt, parts.suite)), invitedBy };
  return { state, first, mustSign: membersOf(state).filter((member) => member !== invitedBy) };
}

async function describe(group: Group): Promise<GroupAnswer> {
  return groupAnswer(await group.state(), await group.members());
}

/**
 * Whether the invitation is too old. In an epoch in which the user was before, their messages would be encrypted with
 * keys that are used up. After a removal it may be as old as the last epoch with the user: the same commit may remove
 * and invite them.
 */
function isOver({ conversationKey, startedAt }: Epoch, group: Group): boolean {
  const isKnown = group.notes.epochs.some((known) => known.conversationKey === conversationKey);
  return isKnown || (!group.isMember && lastStayOf(group) > startedAt);
}

/**
 * Returns when the last epoch began that the user was in. The date of the removal says less: it may only have taken
 * back another invitation, and an earlier one counts. A date that is far ahead says nothing, and would keep the user
 * out until then: it is from an inviter with a wrong clock, and 0 is returned.
 */
function lastStayOf({ epoch, notes }: Group): number {
  const { startedAt } = notes.epochs.find(({ id }) => id === epoch.commit?.follows) ?? epoch;
  return startedAt === believableDate(startedAt) ? startedAt : 0;
}

/**
 * Whether an invitation into a group that the user is or was in can be followed. Without this check, anybody who knows
 * the group's id could lead the user into a false group. So could a removed admin, as long as this device has not heard
 * of the removal.
 *
 * Only admins are believed. While the user is in the group, two of them are believed at once: the first admin, and the
 * one who has brought the user in or is just doing so. For the others the group itself has to say that they bring the
 * user in. It also has to say so if other members have changed the group since the invitation: this may lead to an
 * epoch that does not count.
 */
async function judgeInviter(
  group: Group,
  { invitedBy = '', startedAt }: Epoch,
): Promise<'counts' | 'too early' | 'refused'> {
  const members = await group.members();
  const admins = adminsOf(await group.state()).filter((admin) => members.includes(admin));
  const { isMember, notes, epoch } = group;
  const { commit } = epoch;
  if (!admins.includes(invitedBy)) {
    // The inviter may be an admin all the same: their removal may not count in the end, nor the commit with which they
    // brought the user in.
    return isMember && notes.inviters?.includes(invitedBy) ? 'too early' : 'refused';
  }
  if (isMember && haveOthersGoneOn(startedAt, notes)) return 'too early';
  const isIn = isMember || commit?.isInvitation;
  const believed = [admins[0], ...(notes.inviters ?? []), ...(isMember ? [] : [commit?.committer])];
  return !isIn || believed.includes(invitedBy) ? 'counts' : 'too early';
}

/**
 * Whether other members have changed the group since then. Own changes say nothing: they may be on a way that the
 * others did not go.
 */
function haveOthersGoneOn(since: number, { epochs, ownCommits }: GroupNotes): boolean {
  const isOwn = ({ id }: Epoch) => ownCommits.some((own) => own.id === id);
  const last = lineOf(epochs).findLast((epoch) => !isOwn(epoch));
  return last !== undefined && last.startedAt >= since;
}
