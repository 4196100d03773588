import { GroupRole } from '../../chatcore/chat/privateGroups/GroupRole.ts';
import { expectSuccess } from '../../nostr/expectSuccess.ts';
import { getUserShowName } from '../utils/getUserShowName.ts';
import type { VLApp } from '../VLApp.ts';
import type { ChatEntity } from './chatKinds.ts';

export const ChatSessionUtils = {
  nameOf(entity: ChatEntity): string {
    return 'pubKey' in entity ? getUserShowName(entity) : entity.name;
  },

  /**
   * Deletes the group here, too. When its last admin leaves, it ends for all members. Fails when the relay refuses it, and
   * without an answer: a group with keys goes by itself then, as soon as there is one. Members of an older group are told in
   * English: their language is not known.
   */
  async leaveGroup(groupId: string, { client }: VLApp): Promise<void> {
    const { core } = client.login.state.value;
    if (!core) throw new Error('The circle has been left');
    const { groups } = core;
    if (!groups.checkInMyGroupList(groupId)) {
      await client.hub.sessions?.deleteSession(groupId);
      return groups.deleteInvitation(groupId);
    }
    const name = client.loginUser.name.value;
    const role = groups.roleIn(groups.getPrivateGroupNotifier(groupId).value);
    const leaving =
      role === GroupRole.lastAdmin
        ? groups.deleteAndLeave(groupId, 'Group deleted')
        : groups.leaveGroup(groupId, `${name} left the group`);
    expectSuccess(await leaving);
    await client.hub.sessions?.deleteSession(groupId);
  },
};
