import { bytesToHex } from '@noble/hashes/utils.js';
import type { GroupAnswer, MlsEngine } from '../MlsEngine.ts';
import { createGroup } from './createGroup.ts';
import type { EngineParts } from './EngineParts.ts';
import type { Group } from './Group.ts';
import { groupAnswer } from './groupAnswer.ts';
import { joinGroup, refuseLeft } from './joinGroup.ts';
import { membersOf, ownerOf } from './members.ts';
import { openWelcome } from './openWelcome.ts';

export function groupOperations(parts: EngineParts) {
  const { groups, keyPackages, staged } = parts;
  return {
    async createGroup(
      name,
      description,
      encodedKeyPackages,
      members,
      creator,
      admins,
      relays,
      mustSign = [],
      alongside,
    ) {
      if (!admins.includes(creator)) throw new Error('Who makes a group is one of its admins');
      const checked = await keyPackages.checkAll(encodedKeyPackages, members);
      const invited = checked.filter(({ leafNode }) => ownerOf(leafNode) !== creator);
      const data = { name, description, admin_pubkeys: admins, relays };
      const group = await createGroup({ creator, data, invited, mustSign }, parts);
      const answer = { ...(await describe(group)), started_at: group.epoch.startedAt };
      await groups.add(group, await alongside?.(answer));
      return answer;
    },

    async getGroup(groupId) {
      return describe(await groups.get(bytesToHex(groupId)));
    },

    async getMembers(groupId) {
      return { members: await (await groups.get(bytesToHex(groupId))).members() };
    },

    async deleteGroup(groupId, alongside) {
      const id = bytesToHex(groupId);
      return groups.inTurn(id, async () => {
        const others = (await alongside?.()) ?? [];
        await groups.remove(await groups.get(id), [staged.removeOld(), ...others]);
      });
    },

    async previewGroupFromWelcome(welcomeEvent) {
      const { state, startedAt } = await openWelcome(welcomeEvent, parts);
      await refuseLeft(bytesToHex(state.groupContext.groupId), startedAt, parts);
      return { ...groupAnswer(state, membersOf(state)), started_at: startedAt };
    },

    async joinGroupFromWelcome(welcomeEvent, alongside) {
      return joinGroup(welcomeEvent, parts, alongside);
    },
  } satisfies Partial<MlsEngine>;
}

async function describe(group: Group): Promise<GroupAnswer> {
  return groupAnswer(await group.state(), await group.members());
}
