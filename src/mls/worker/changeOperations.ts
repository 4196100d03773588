import { bytesToHex } from '@noble/hashes/utils.js';
import { type ClientState, createProposal, encodeMlsMessage, type Proposal } from 'ts-mls';
import { Failure } from '../../platform/Failure.ts';
import type { MlsEngine, Unsent } from '../MlsEngine.ts';
import type { EngineParts } from './EngineParts.ts';
import type { Group } from './Group.ts';
import { type Change, counts, NO_CHANGE } from './GroupNotes.ts';
import { groupDataOf } from './groupData.ts';
import { conversationKeyOf, exporterSecretOf, sealGroupEvent } from './groupEvent.ts';
import { membersOf } from './members.ts';
import {
  canRemoveDeparted,
  dueChange,
  prepareCommit,
  waitingCommit,
  withSettled,
} from './ownCommits.ts';
import { readEvents } from './readEvents.ts';
import { takeBackInvitations, takeBackOthers } from './takeBackInvitations.ts';
import { encodeWelcome, forOne } from './WelcomeMessage.ts';

export function changeOperations(parts: EngineParts) {
  const { groups, suite } = parts;

  const change = (groupId: Uint8Array, wanted: Change, mustSign: string[] = []) =>
    groups.change(bytesToHex(groupId), async (group) => {
      refuseOutsider(group);
      if (waitingCommit(group)) {
        throw new Failure('BusyGroupError', 'The last change of this group is still on its way');
      }
      if (isDone(wanted, await group.state())) return;
      await prepareCommit(group, wanted, parts);
      const { notes } = group;
      group.notes = { ...notes, mustSign: [...new Set([...notes.mustSign, ...mustSign])] };
    });

  return {
    async addMembers(groupId, encodedKeyPackages, members, mustSign) {
      const add = members.map((member, i) => ({ member, keyPackage: encodedKeyPackages[i] ?? '' }));
      await change(groupId, { add, remove: [] }, mustSign);
    },

    async removeMembers(groupId, members) {
      await change(groupId, { add: [], remove: members });
    },

    async renameGroup(groupId, name) {
      await change(groupId, { ...NO_CHANGE, name });
    },

    async removeDeparted(groupId) {
      await groups.change(bytesToHex(groupId), async (group) => {
        if (await canRemoveDeparted(group)) await prepareCommit(group, NO_CHANGE, parts);
        else await takeBackOthers(group, parts);
      });
    },

    async getUnsent(groupId) {
      let failure: unknown;
      const unsent = await groups.change(bytesToHex(groupId), async (group): Promise<Unsent> => {
        const due = await dueChange(group);
        try {
          if (due) await prepareCommit(group, due, parts);
          await takeBackInvitations(group, parts);
        } catch (error) {
          failure = error; // told once, and not tried again
        }
        const commit = waitingCommit(group)?.event;
        return { ...(commit && { commit }), welcomes: await welcomesOf(group) };
      });
      if (failure) throw failure;
      return unsent;
    },

    async finishCommit(groupId, event, isAccepted, alongside) {
      const id = bytesToHex(groupId);
      if (isAccepted) return readEvents(id, [event], parts, alongside);
      return groups.change(id, async (group) => {
        group.notes = withSettled(group.notes, [event.id]);
        return [];
      });
    },

    async finishWelcome(groupId, member) {
      return groups.change(bytesToHex(groupId), async (group) => {
        const invitations = group.notes.invitations.filter((invited) => invited.member !== member);
        group.notes = { ...group.notes, invitations };
      });
    },

    async leaveGroup(groupId) {
      return groups.change(bytesToHex(groupId), async (group) => {
        refuseOutsider(group);
        const state = await group.state();
        const removed = state.privatePath.leafIndex;
        const self: Proposal = { proposalType: 'remove', remove: { removed } };
        const { newState, message } = await createProposal(state, false, self, suite);
        group.useKeys(group.epoch.id, { ...state, secretTree: newState.secretTree });
        const secret = await exporterSecretOf(state, suite);
        return { serialized_leave: encodeMlsMessage(message), secret };
      });
    },

    async createCommitMessageForGroup(nostrGroupId, secret, serialized) {
      const conversationKey = conversationKeyOf(secret);
      return { event: sealGroupEvent({ nostrGroupId, conversationKey }, serialized) };
    },
  } satisfies Partial<MlsEngine>;
}

/** Whether the group is as wanted already: another admin may have made the same change. */
function isDone({ remove, name }: Change, state: ClientState): boolean {
  const members = membersOf(state);
  const areGone = remove.length > 0 && !remove.some((member) => members.includes(member));
  return areGone || name === groupDataOf(state).name;
}

function refuseOutsider(group: Group): void {
  if (!group.isMember) throw new Failure('NotInGroupError', 'You are no longer in this group');
}

/** Returns the latest welcome for each invited member who is still in the group. */
async function welcomesOf(group: Group): Promise<Unsent['welcomes']> {
  const members = await group.members();
  const { epochs, invitations } = group.notes;
  const valid = invitations.filter(({ epoch }) => counts(epoch, epochs));
  const latest = new Map(valid.map((invited) => [invited.member, invited]));
  const needed = [...latest.values()].filter(({ member }) => members.includes(member));
  const welcomes = needed.map(async ({ member, epoch, position }) => {
    const welcome = forOne(await group.welcome(epoch), position);
    return { member_pubkey: member, welcome_message: encodeWelcome(welcome) };
  });
  return Promise.all(welcomes);
}
