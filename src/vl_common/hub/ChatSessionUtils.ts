import type { UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';
import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { ChatType } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import type { GroupDBISAR } from '../../chatcore/chat/privateGroups/GroupDBISAR.ts';
import { GroupRole } from '../../chatcore/chat/privateGroups/GroupRole.ts';
import { failureOf } from '../../nostr/failureOf.ts';
import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { getUserShowName } from '../utils/getUserShowName.ts';
import type { VLApp } from '../VLApp.ts';
import { type ChatSessionModelISAR, getOtherPubkey } from './ChatSessionModelISAR.ts';

/** Whom a chat is with. */
export type ChatEntity = UserDBISAR | GroupDBISAR;

type People = Pick<ChatCoreManager, 'account' | 'groups'>;

export const ChatSessionUtils = {
  getChatValueNotifier(
    session: ChatSessionModelISAR,
    { account, groups }: People,
  ): ValueNotifier<UserDBISAR> | ValueNotifier<GroupDBISAR> {
    if (!session.isSingleChat) return groups.getPrivateGroupNotifier(session.chatId);
    return account.getUserNotifier(getOtherPubkey(session, account.currentPubKey));
  },

  nameOf(entity: ChatEntity): string {
    return 'pubKey' in entity ? getUserShowName(entity) : entity.name;
  },

  /** Whoever says whether the chat is muted: its group, or the other one where there is none. */
  getMuteNotifier(
    { chatId, chatType }: ChatSessionModelISAR,
    { account, groups }: People,
  ): ValueNotifier<UserDBISAR> | ValueNotifier<GroupDBISAR> {
    const isGroup = chatType === ChatType.privateGroup;
    return isGroup ? groups.getPrivateGroupNotifier(chatId) : account.getUserNotifier(chatId);
  },

  async setChatMute(
    { chatId, chatType }: ChatSessionModelISAR,
    mute: boolean,
    { contacts, groups }: ChatCoreManager,
  ): Promise<void> {
    if (chatType === ChatType.privateGroup) {
      if (mute) groups.muteGroup(chatId);
      else groups.unMuteGroup(chatId);
    } else if (mute) await contacts.muteFriend(chatId);
    else await contacts.unMuteFriend(chatId);
  },

  /**
   * With its messages. When its last admin leaves, it is over for everybody. Fails, and deletes nothing, when the relay
   * refuses it or does not answer.
   */
  async leaveGroup(groupId: string, { client, localized }: VLApp): Promise<void> {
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
        ? groups.deleteAndLeave(groupId, localized.text('vl_chat.disband_group_toast'))
        : groups.leaveGroup(
            groupId,
            localized.text('vl_chat.leave_group_system_message', { name }),
          );
    const result = await leaving;
    if (!result.status) throw failureOf(result);
    await client.hub.sessions?.deleteSession(groupId);
  },
};
