import type { UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';
import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import type { ChannelDBISAR } from '../../chatcore/chat/channels/ChannelDBISAR.ts';
import { ChatType } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import type { GroupDBISAR } from '../../chatcore/chat/privateGroups/GroupDBISAR.ts';
import type { RelayGroupDBISAR } from '../../chatcore/chat/relayGroups/RelayGroupDBISAR.ts';
import type { OKEvent } from '../../nostr/OKEvent.ts';
import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { type ChatSessionModelISAR, getOtherPubkey, isSelfChat } from './ChatSessionModelISAR.ts';
import type { Names } from './Names.ts';

/** The record that a chat has its name and picture from. */
export type ChatEntity = UserDBISAR | GroupDBISAR | ChannelDBISAR | RelayGroupDBISAR;
type ChatEntityNotifier =
  | ValueNotifier<UserDBISAR>
  | ValueNotifier<GroupDBISAR>
  | ValueNotifier<ChannelDBISAR>
  | ValueNotifier<RelayGroupDBISAR>;

/** What differs between the kinds of conversations, whatever the operator has chosen. */
interface ChatKind {
  entityOf(session: ChatSessionModelISAR, names: Names): ChatEntityNotifier;
  /** The record whose `mute` says whether the chat is muted. */
  muterOf(session: ChatSessionModelISAR, names: Names): ChatEntityNotifier;
  setMute(
    session: ChatSessionModelISAR,
    mute: boolean,
    core: ChatCoreManager,
  ): void | Promise<void>;
  /** Whether people can write there, or only read. */
  readonly canWrite: boolean;
  /** The chat can be cleared, and nobody can leave it. */
  readonly isAlwaysThere?: boolean;
  /** Anybody may write there. Nothing is loaded from addresses that they choose: they would learn who reads, and when. */
  readonly isPublic?: boolean;
  /** Whether a deletion reaches the others. */
  readonly canDeleteForAll: boolean;
  /** For chats where only admins can delete for all: they can do so with any message. */
  readonly admins?: {
    isAdmin(chatId: string, core: ChatCoreManager): boolean;
    deleteForAll(chatId: string, messageId: string, core: ChatCoreManager): Promise<OKEvent>;
  };
  /** For a chat that the user follows without being in it. Deletes it from this device, with its messages. */
  unfollow?(chatId: string, core: ChatCoreManager): Promise<void>;
  /**
   * For chats whose older messages come only when people read back to them. Loads all messages since this time, in seconds.
   * Returns whether there may be older ones.
   */
  loadSince?(chatId: string, since: number, core: ChatCoreManager): Promise<boolean>;
  /** From now on no older messages come. */
  giveUpOlder?(chatId: string, core: ChatCoreManager): void;
}

const chatKinds: Record<ChatType, ChatKind> = {
  [ChatType.private]: {
    entityOf: otherPersonOf,
    muterOf: otherPersonOf,
    setMute: mutePerson,
    canWrite: true,
    canDeleteForAll: false,
  },
  [ChatType.privateGroup]: {
    entityOf: (session, names) =>
      session.isSingleChat
        ? otherPersonOf(session, names)
        : names.groups.getPrivateGroupNotifier(session.chatId),
    muterOf: ({ chatId }, { groups }) => groups.getPrivateGroupNotifier(chatId),
    setMute: ({ chatId }, mute, { groups }) =>
      mute ? groups.muteGroup(chatId) : groups.unMuteGroup(chatId),
    canWrite: true,
    canDeleteForAll: true,
  },
  [ChatType.secretChat]: {
    entityOf: otherPersonOf,
    muterOf: otherPersonOf,
    setMute: mutePerson,
    canWrite: false,
    canDeleteForAll: false,
  },
  [ChatType.meshChannel]: {
    entityOf: (_, { globalChat }) => globalChat,
    muterOf: (_, { globalChat }) => globalChat,
    setMute: (_, mute, { circleConfig }) => circleConfig.saveConfig({ isGlobalMuted: mute }),
    isAlwaysThere: true,
    canWrite: true,
    isPublic: true,
    canDeleteForAll: false,
  },
  [ChatType.meshPrivate]: {
    entityOf: otherPersonOf,
    muterOf: otherPersonOf,
    setMute: mutePerson,
    canWrite: true,
    canDeleteForAll: false,
  },
  [ChatType.channel]: {
    entityOf: channelOf,
    muterOf: channelOf,
    setMute: ({ chatId }, mute, { channels }) => channels.setMute(chatId, mute),
    canWrite: false,
    isPublic: true,
    canDeleteForAll: false,
    unfollow: (channelId, { channels }) => channels.remove(channelId),
    loadSince: (channelId, since, { channels }) => channels.loadChannelMessages(channelId, since),
    giveUpOlder: (channelId, { channels }) => channels.giveUpOlder(channelId),
  },
  [ChatType.relayGroup]: {
    entityOf: relayGroupOf,
    muterOf: relayGroupOf,
    setMute: ({ chatId }, mute, { relayGroups }) => relayGroups.setMute(chatId, mute),
    canWrite: false,
    canDeleteForAll: true,
    admins: {
      isAdmin: (groupId, { relayGroups }) => relayGroups.mayDelete(groupId),
      deleteForAll: (groupId, messageId, { relayGroups }) =>
        relayGroups.deleteMessageFromRelay(groupId, messageId),
    },
    unfollow: (groupId, { relayGroups }) => relayGroups.remove(groupId),
    loadSince: (groupId, since, { relayGroups }) => relayGroups.loadGroupMessages(groupId, since),
    giveUpOlder: (groupId, { relayGroups }) => relayGroups.giveUpOlder(groupId),
  },
};

export function kindOf({ chatType }: Pick<ChatSessionModelISAR, 'chatType'>): ChatKind {
  const kind: ChatKind | undefined = chatKinds[chatType as ChatType];
  if (!kind) throw new Error(`There are no chats of type ${chatType}`);
  return kind;
}

/** Whether people can only read. Where other apps are not let in, nobody would receive what the user writes to them. */
export function isReadOnly(session: ChatSessionModelISAR, core: ChatCoreManager): boolean {
  const { demo, extendedFeatures } = core.circle.needs.operator;
  const me = core.account.currentPubKey;
  if (!kindOf(session).canWrite) return true;
  if (extendedFeatures || demo?.accountKey.toLowerCase() === me) return false;
  return isWithoutKeys(session, core) && !isSelfChat(session, me);
}

/** Whether a message that the user deletes can be deleted for the others, too. Other apps keep theirs. */
export function canDeleteForAll(session: ChatSessionModelISAR, core: ChatCoreManager): boolean {
  return kindOf(session).canDeleteForAll && !isWithoutKeys(session, core);
}

/** Whether each person gets their own copy of a message, as from other apps, and the chat is no group with keys. */
function isWithoutKeys({ chatId, chatType }: ChatSessionModelISAR, { groups }: ChatCoreManager) {
  if (chatType !== ChatType.privateGroup) return chatType === ChatType.private;
  const group = groups.groups.get(chatId)?.value;
  const isKnown = group !== undefined && group.members.length > 0;
  return isKnown && !group.isMLSGroup;
}

function otherPersonOf(session: ChatSessionModelISAR, { account }: Names) {
  return account.getUserNotifier(getOtherPubkey(session, account.currentPubKey));
}

function mutePerson(
  session: ChatSessionModelISAR,
  mute: boolean,
  { account, contacts }: ChatCoreManager,
) {
  const pubkey = getOtherPubkey(session, account.currentPubKey);
  return mute ? contacts.muteFriend(pubkey) : contacts.unMuteFriend(pubkey);
}

function channelOf({ chatId }: ChatSessionModelISAR, { channels }: Names) {
  return channels.getChannelNotifier(chatId);
}

function relayGroupOf({ chatId }: ChatSessionModelISAR, { relayGroups }: Names) {
  return relayGroups.getRelayGroupNotifier(chatId);
}
