import type { ChatCoreManager } from '../chatcore/ChatCoreManager.ts';
import { GroupRole } from '../chatcore/chat/privateGroups/GroupRole.ts';
import { CommonToast } from '../vl_common/component/overlay/CommonToast.ts';
import { KnAlertDialog } from '../vl_common/component/overlay/KnAlertDialog.tsx';
import { KnPicker } from '../vl_common/component/overlay/KnPicker.tsx';
import { VLLoading } from '../vl_common/component/overlay/VLLoading.ts';
import {
  type ChatSessionModelISAR,
  getOtherPubkey,
  isSelfChat,
} from '../vl_common/hub/ChatSessionModelISAR.ts';
import { ChatSessionUtils } from '../vl_common/hub/ChatSessionUtils.ts';
import { kindOf } from '../vl_common/hub/chatKinds.ts';
import { explainFailure } from '../vl_common/utils/explainFailure.ts';
import type { VLApp } from '../vl_common/VLApp.ts';

/** What people can delete of a chat, with the texts for it. */
const deletions = {
  clearHistory: {
    offer: 'vl_chat.clear_history',
    question: 'vl_chat.clear_history',
    explanation: 'vl_chat.clear_history_content',
    confirm: 'vl_chat.clear_history',
  },
  selfChatDelete: {
    offer: 'vl_chat.delete',
    question: 'vl_chat.leave_and_delete_group_title',
    explanation: 'vl_chat.delete_self_chat_content',
    confirm: 'vl_chat.delete',
  },
  singleDeleteForMe: {
    offer: 'vl_chat.delete_just_for_me',
    question: 'vl_chat.delete_private_chat_title',
    explanation: 'vl_chat.delete_for_me_content',
    confirm: 'vl_chat.delete',
  },
  singleDeleteForAll: {
    offer: 'vl_chat.delete_for_me_and_user',
    question: 'vl_chat.delete_private_chat_title',
    explanation: 'vl_chat.delete_for_all_content',
    confirm: 'vl_chat.delete_all',
  },
  groupDeleteForMe: {
    offer: 'vl_chat.delete_group_item',
    question: 'vl_chat.leave_group_title',
    explanation: 'vl_chat.leave_group_content',
    confirm: 'vl_chat.delete_group_item',
  },
  groupDeleteHere: {
    offer: 'vl_chat.delete',
    question: 'vl_chat.leave_and_delete_group_title',
    explanation: 'vl_chat.delete_group_here_content',
    confirm: 'vl_chat.delete',
  },
  unfollow: {
    offer: 'vl_chat.delete',
    question: 'vl_chat.leave_and_delete_group_title',
    explanation: 'vl_chat.delete_public_chat_content',
    confirm: 'vl_chat.delete',
  },
  groupDeleteForAll: {
    offer: 'vl_chat.delete_for_all_members',
    question: 'vl_chat.leave_and_delete_group_title',
    explanation: 'vl_chat.delete_group_content',
    confirm: 'vl_chat.delete_all',
  },
} as const;
type SessionDeleteAction = keyof typeof deletions;

interface DeleteOptions {
  actions: SessionDeleteAction[];
  /** The heading above the actions. */
  title?: string;
}

/** What people do with a chat in the list. */
export class SessionActions {
  private isOpening = false;

  constructor(
    private readonly app: VLApp,
    private readonly core: ChatCoreManager,
  ) {}

  /** Call it when a finger touches the row: mostly a tap follows. */
  prepare(session: ChatSessionModelISAR): void {
    if (this.isOpening) return;
    this.app.modules.module('vl_chat')?.prepareChat(session).catch(console.error); // a tap tries again
  }

  /** Opens one page, also when people tap again while its code is loaded. */
  async open(session: ChatSessionModelISAR): Promise<void> {
    if (this.isOpening) return;
    this.isOpening = true;
    try {
      await this.app.modules.module('vl_chat')?.ChatMessagePage?.(session);
    } finally {
      this.isOpening = false;
    }
  }

  togglePin({ chatId, alwaysTop }: ChatSessionModelISAR): void {
    void this.sessions?.updatePinStatus(chatId, !alwaysTop);
  }

  toggleArchive({ chatId, isArchived }: ChatSessionModelISAR): void {
    void this.sessions?.updateArchiveStatus(chatId, !isArchived);
  }

  toggleMute(session: ChatSessionModelISAR): void {
    const { core } = this;
    const kind = kindOf(session);
    const { mute } = kind.muterOf(session, core).value;
    const muting = Promise.resolve(kind.setMute(session, !mute, core));
    core.circle.work.start('Muting a chat', muting);
  }

  /** Asks what to delete, and whether people are sure. */
  async delete(session: ChatSessionModelISAR): Promise<void> {
    const { overlays, localized } = this.app;
    const { value } = kindOf(session).entityOf(session, this.core);
    const isSelf = isSelfChat(session, this.core.account.currentPubKey);
    const name = isSelf
      ? localized.text('vl_chat.file_transfer_assistant')
      : ChatSessionUtils.nameOf(value);
    const text = (key: string) => localized.text(key, { userName: name, chatName: name });

    const { actions, title } = this.optionsFor(session);
    const items = actions.map((action) => ({
      label: text(deletions[action].offer),
      value: action,
      isDestructive: action !== 'clearHistory',
    }));
    // If there is nothing to choose, the second question is enough.
    const isChoice = title !== undefined || actions.length > 1;
    const action = isChoice
      ? await KnPicker.show(overlays, items, title && text(title))
      : actions[0];
    if (!action) return;
    const { question, explanation, confirm } = deletions[action];
    const isMeant = await KnAlertDialog.confirm(overlays, {
      title: text(question),
      content: text(explanation),
      confirmText: text(confirm),
      isDestructive: true,
    });
    if (!isMeant) return;
    try {
      await VLLoading.during(overlays, () => this.perform(action, session));
    } catch (error) {
      CommonToast.show(overlays, explainFailure(error, localized.text));
    }
  }

  private optionsFor(session: ChatSessionModelISAR): DeleteOptions {
    const { account, groups } = this.core;
    const { groupId = '', isSingleChat } = session;
    if (kindOf(session).isAlwaysThere) return { actions: ['clearHistory'] };
    if (isSelfChat(session, account.currentPubKey))
      return { actions: ['clearHistory', 'selfChatDelete'] };
    if (kindOf(session).unfollow)
      return {
        title: 'vl_chat.leave_and_delete_group_title',
        actions: ['clearHistory', 'unfollow'],
      };
    const isIn = groups.checkInMyGroupList(groupId);
    if (isSingleChat) {
      const title = 'vl_chat.delete_private_chat_title';
      const forMe = 'singleDeleteForMe';
      return { title, actions: isIn ? [forMe, 'singleDeleteForAll'] : [forMe] };
    }
    const role = groups.roleIn(groups.getPrivateGroupNotifier(groupId).value);
    if (role === GroupRole.member || role === GroupRole.admin)
      return { title: 'vl_chat.leave_group_title', actions: ['clearHistory', 'groupDeleteForMe'] };
    const title = 'vl_chat.leave_and_delete_group_title';
    const deletion = role === GroupRole.lastAdmin ? 'groupDeleteForAll' : 'groupDeleteHere';
    return { title, actions: ['clearHistory', deletion] };
  }

  /** Fails with the relay's words if it refuses. Then nothing is deleted. */
  private async perform(action: SessionDeleteAction, session: ChatSessionModelISAR): Promise<void> {
    const { chatId, groupId = '' } = session;
    const kind = kindOf(session);
    if (action === 'clearHistory') {
      kind.giveUpOlder?.(chatId, this.core);
      return this.sessions?.clearHistory(chatId);
    }
    // The line of a call that ends later would bring the chat back.
    await this.app.modules.module('vl_call')?.endCallIn(groupId);
    if (action === 'unfollow') {
      await kind.unfollow?.(chatId, this.core);
      return this.sessions?.deleteSession(chatId);
    }
    const isIn = this.core.groups.checkInMyGroupList(groupId);
    if (action !== 'singleDeleteForMe' && isIn) {
      await ChatSessionUtils.leaveGroup(groupId, this.app);
    } else {
      await this.sessions?.deleteSession(chatId);
      if (!isIn) await this.core.groups.deleteInvitation(groupId);
    }
    // Otherwise it would look as if the chat were still there.
    if (session.isSingleChat)
      await this.sessions?.removeEmptyChats(
        getOtherPubkey(session, this.core.account.currentPubKey),
      );
  }

  /** The list of this circle, or nothing once the user has left it. */
  private get sessions() {
    const { client } = this.app;
    return client.login.state.value.core === this.core ? client.hub.sessions : undefined;
  }
}
