import { bytesToHex } from '@noble/hashes/utils.js';
import type { Event } from '../../nostr/Event.ts';
import { Unreadable } from '../../nostr/Unreadable.ts';
import type { Alongside, GroupAnswer } from '../MlsEngine.ts';
import { beginGroup } from './beginGroup.ts';
import { adminsOf } from './commitRule.ts';
import type { EngineParts } from './EngineParts.ts';
import type { Group } from './Group.ts';
import { groupAnswer } from './groupAnswer.ts';
import { groupDataOf } from './groupData.ts';
import { membersOf } from './members.ts';
import { openWelcome } from './openWelcome.ts';

export async function joinGroup(
  welcomeEvent: Event,
  parts: EngineParts,
  alongside?: Alongside<GroupAnswer>,
): Promise<GroupAnswer> {
  const { groups } = parts;
  const { state, startedAt } = await openWelcome(welcomeEvent, parts);
  const id = bytesToHex(state.groupContext.groupId);
  return groups.inTurn(id, async () => {
    const known = await groups.find(id);
    // Only the inviter is known for certain: who the others are is their word.
    const mustSign = membersOf(state).filter((member) => member !== welcomeEvent.pubkey);
    const group = await beginGroup({ state, startedAt, mustSign, earlier: known }, parts);
    if (known && (hasGoneOn(known, startedAt) || hasBeenIn(known, group))) {
      return groupAnswer(await known.state(), await known.members());
    }
    await refuseLeft(id, startedAt, parts);
    const namesake = await groups.idOf(groupDataOf(state).nostr_group_id);
    if (namesake && namesake !== id) throw new Unreadable('The group has the name of another one');
    if (known) await refuseStranger(known, welcomeEvent.pubkey);

    const answer = groupAnswer(state, membersOf(state));
    await groups.add(group, await alongside?.(answer));
    return answer;
  });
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

/** The commit that removes somebody may also invite them again. */
function hasGoneOn({ epoch, isMember }: Group, startedAt: number): boolean {
  return isMember ? epoch.startedAt >= startedAt : epoch.startedAt > startedAt;
}

/** In the same epoch again, the user's messages would be encrypted with keys that are used up. */
function hasBeenIn({ notes }: Group, { address }: Group): boolean {
  return notes.epochs.some(({ conversationKey }) => conversationKey === address.conversationKey);
}

/** Whoever knows a group's id could otherwise lead those who are or were in it into a group of their own. */
async function refuseStranger(group: Group, inviter: string): Promise<void> {
  if (!adminsOf(await group.state()).includes(inviter)) {
    throw new Unreadable('Only an admin can invite into a group again');
  }
}
