import type { UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';
import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { globalChat } from '../../chatcore/chat/mesh/globalChat.ts';
import { ChatType } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import type { GroupDBISAR } from '../../chatcore/chat/privateGroups/GroupDBISAR.ts';
import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { type ChatSessionModelISAR, getOtherPubkey } from './ChatSessionModelISAR.ts';

/** Whoever gives a chat its name and picture. */
export type ChatEntity = UserDBISAR | GroupDBISAR;
export type ChatEntityNotifier = ValueNotifier<UserDBISAR> | ValueNotifier<GroupDBISAR>;

/** What differs between the kinds of conversations. */
interface ChatKind {
  entityOf(session: ChatSessionModelISAR, core: ChatCoreManager): ChatEntityNotifier;
  /** Whoever's `mute` says whether the chat is muted. */
  muterOf(session: ChatSessionModelISAR, core: ChatCoreManager): ChatEntityNotifier;
  /** A chat without it cannot be muted. */
  setMute?(chatId: string, mute: boolean, core: ChatCoreManager): void | Promise<void>;
  /** Elsewhere people only read. */
  readonly canWrite: boolean;
  /** Whether a deletion reaches the others. */
  readonly canDeleteForAll: boolean;
}

const chatKinds: Partial<Record<ChatType, ChatKind>> = {
  [ChatType.private]: {
    entityOf: otherPersonOf,
    muterOf: ({ chatId }, { account }) => account.getUserNotifier(chatId),
    setMute: setPersonMute,
    canWrite: true,
    canDeleteForAll: true,
  },
  [ChatType.privateGroup]: {
    entityOf: (session, core) =>
      session.isSingleChat
        ? otherPersonOf(session, core)
        : core.groups.getPrivateGroupNotifier(session.chatId),
    muterOf: ({ chatId }, { groups }) => groups.getPrivateGroupNotifier(chatId),
    setMute: (groupId, mute, { groups }) =>
      mute ? groups.muteGroup(groupId) : groups.unMuteGroup(groupId),
    canWrite: true,
    canDeleteForAll: true,
  },
  [ChatType.meshChannel]: {
    entityOf: () => globalChat,
    muterOf: () => globalChat,
    canWrite: true,
    canDeleteForAll: false,
  },
  [ChatType.meshPrivate]: {
    entityOf: otherPersonOf,
    muterOf: otherPersonOf,
    setMute: setPersonMute,
    canWrite: true,
    canDeleteForAll: false,
  },
};

export function kindOf({ chatType }: Pick<ChatSessionModelISAR, 'chatType'>): ChatKind {
  const kind = chatKinds[chatType as ChatType];
  if (!kind) throw new Error(`There are no chats of type ${chatType}`);
  return kind;
}

function otherPersonOf(session: ChatSessionModelISAR, { account }: ChatCoreManager) {
  return account.getUserNotifier(getOtherPubkey(session, account.currentPubKey));
}

function setPersonMute(pubkey: string, mute: boolean, { contacts }: ChatCoreManager) {
  return mute ? contacts.muteFriend(pubkey) : contacts.unMuteFriend(pubkey);
}
