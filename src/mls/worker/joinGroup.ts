import { bytesToHex } from '@noble/hashes/utils.js';
import type { ClientState } from 'ts-mls';
import type { Event } from '../../nostr/Event.ts';
import { isUnreadable, Unreadable } from '../../nostr/Unreadable.ts';
import type { Alongside, GroupAnswer, ProcessAnswer } from '../MlsEngine.ts';
import { adminsOf } from './commitRule.ts';
import type { EngineParts } from './EngineParts.ts';
import { firstNotes } from './firstNotes.ts';
import { Group } from './Group.ts';
import type { GroupNotes } from './GroupNotes.ts';
import { groupAnswer } from './groupAnswer.ts';
import { memberChanges, membersOf } from './members.ts';
import { openWelcome } from './openWelcome.ts';

/** So many invitations wait for their commit: each may have forty kilobytes. */
const MOST_EARLY = 3;

interface Invitation {
  state: ClientState;
  startedAt: number;
  notes: GroupNotes;
}

export async function joinGroup(
  welcomeEvent: Event,
  parts: EngineParts,
  alongside?: Alongside<GroupAnswer>,
): Promise<GroupAnswer> {
  const { groups, table } = parts;
  const invitation = await openInvitation(welcomeEvent, parts);
  const { state, startedAt, notes } = invitation;
  const id = bytesToHex(state.groupContext.groupId);
  return groups.inTurn(id, async () => {
    const known = (await groups.find(id))?.copy();
    if (known && isOver(invitation, known)) return describe(known);
    await refuseLeft(id, startedAt, parts);
    const namesake = await groups.idOf(notes.nostrGroupId);
    if (namesake && namesake !== id) throw new Unreadable('The group has the name of another one');
    const verdict = known ? await judgeInviter(known, welcomeEvent.pubkey, startedAt) : 'counts';
    if (verdict === 'refused') throw new Unreadable('Only an admin can invite into a group again');
    if (known && verdict === 'too early') {
      const earlyWelcomes = [...(known.notes.earlyWelcomes ?? []), welcomeEvent].slice(-MOST_EARLY);
      known.notes = { ...known.notes, earlyWelcomes };
      await groups.add(known);
      return describe(known);
    }
    const group = known?.enterAnew(notes, state) ?? Group.begin(table, notes, state);
    const answer = groupAnswer(state, membersOf(state));
    await groups.add(group, await alongside?.(answer));
    return answer;
  });
}

/** Whoever removes the user to invite them anew sends both, and the invitation may have arrived first. */
export async function followEarlyWelcome(
  group: Group,
  parts: EngineParts,
): Promise<ProcessAnswer | undefined> {
  const { earlyWelcomes = [] } = group.notes;
  if (group.isMember || !earlyWelcomes.length) return undefined;
  const opened = earlyWelcomes.map(async (welcome) => {
    const invitation = await openInvitation(welcome, parts).catch((error) => {
      if (!isUnreadable(error)) throw error;
    });
    return invitation && !isOver(invitation, group) ? [{ welcome, invitation }] : [];
  });
  const candidates = (await Promise.all(opened)).flat();
  // An earlier one may be into an epoch that does not count.
  candidates.sort((a, b) => b.invitation.startedAt - a.invitation.startedAt);
  for (const { welcome, invitation } of candidates) {
    if ((await judgeInviter(group, welcome.pubkey, invitation.startedAt)) !== 'counts') continue;
    const others = earlyWelcomes.filter((other) => other !== welcome);
    group.notes = { ...group.notes, earlyWelcomes: others };
    return enterAnew(group, welcome, invitation);
  }
}

async function enterAnew(
  group: Group,
  { id }: Event,
  { notes, state }: Invitation,
): Promise<ProcessAnswer> {
  const { startedAt } = group.epoch;
  const before = membersOf(await group.state());
  const after = membersOf(state);
  group.enterAnew(notes, state);
  return {
    event_id: id,
    created_at: startedAt,
    group: groupAnswer(state, after),
    ...memberChanges(before, after),
    ask_again_since: startedAt,
  };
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
  const inviter = welcomeEvent.pubkey;
  // Only the inviter is known for certain: who the others are is their word.
  const mustSign = membersOf(state).filter((member) => member !== inviter);
  const inviters = [inviter];
  const notes = await firstNotes({ state, startedAt, mustSign, inviters }, parts.suite);
  return { state, startedAt, notes };
}

async function describe(group: Group): Promise<GroupAnswer> {
  return groupAnswer(await group.state(), await group.members());
}

/** The commit that removes somebody may also invite them again. */
function isOver({ startedAt, notes }: Invitation, known: Group): boolean {
  const { epoch, isMember } = known;
  return hasBeenIn(known, notes) || (!isMember && epoch.startedAt > startedAt);
}

/** In the same epoch again, the user's messages would be encrypted with keys that are used up. */
function hasBeenIn({ notes }: Group, { epochs: [first] }: GroupNotes): boolean {
  return notes.epochs.some(({ conversationKey }) => conversationKey === first?.conversationKey);
}

/**
 * Whoever knows a group's id could otherwise lead those who are or were in it into a group of their own. An admin can
 * do so, too, after being removed, as long as somebody's phone has not heard of it. So while people are in the group,
 * only two are believed at once: its first admin, and whoever has brought them in. For all others the group has to say
 * that they bring them in. So it has to where it has gone on since the invitation, which may turn out not to count.
 */
async function judgeInviter(
  group: Group,
  inviter: string,
  startedAt: number,
): Promise<'counts' | 'too early' | 'refused'> {
  const members = await group.members();
  const admins = adminsOf(await group.state()).filter((admin) => members.includes(admin));
  if (!admins.includes(inviter)) return 'refused';
  const { isMember, notes, epoch } = group;
  const { commit } = epoch;
  if (isMember && epoch.startedAt >= startedAt) return 'too early';
  const isIn = isMember || commit?.isInvitation;
  const broughtInBy = isMember ? (notes.inviters ?? []) : [commit?.committer];
  return !isIn || [admins[0], ...broughtInBy].includes(inviter) ? 'counts' : 'too early';
}
