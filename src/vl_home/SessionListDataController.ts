import type { ChatCoreManager } from '../chatcore/ChatCoreManager.ts';
import type { MessageDBISAR } from '../chatcore/chat/messages/MessageDBISAR.ts';
import { MessageType } from '../chatcore/chat/messages/MessageType.ts';
import { comparePlaces } from '../chatcore/chat/messages/messageOrder.ts';
import { otherPubkey } from '../chatcore/chat/privateGroups/GroupDBISAR.ts';
import { Nip27 } from '../nostr/codecs/identifiers/Nip27.ts';
import { nextTask } from '../platform/threads/nextTask.ts';
import {
  type ChatSessionModelISAR,
  chatIdOf,
  sessionOfMessage,
} from '../vl_common/hub/ChatSessionModelISAR.ts';
import { isNews } from '../vl_common/hub/isNews.ts';
import type { SessionKeeper } from '../vl_common/hub/SessionKeeper.ts';
import type { VLChatBinding } from '../vl_common/hub/VLChatBinding.ts';
import type { VLChatObserver } from '../vl_common/hub/VLChatObserver.ts';
import { findMissedMessages } from './findMissedMessages.ts';
import { type RowChange, SessionRows } from './SessionRows.ts';

/** How many chats stay in the list of people who write from other apps and have no answer yet. */
const MOST_STRANGERS = 100;
/**
 * How many of the messages that name the user a chat keeps for its reader to jump to: all of them are read when it is
 * opened, and a program can write thousands.
 */
const MOST_MENTIONS = 100;
/** A chat in which nobody has written has fewer lines. */
const FEW_NOTICES = 5;

type Changes = Partial<ChatSessionModelISAR>;
type Markers = 'mentionMessageIds' | 'reactionMessageIds';

/** The list of chats of one stay in a circle: what happens there, and what people do with their chats. */
export class SessionListDataController implements SessionKeeper, VLChatObserver {
  private readonly rows: SessionRows;
  private readonly stopObserving: () => void;
  /** Messages that `findMissing` has added already. The hub may still bring some of them. */
  private readonly found = new Set<string>();
  private isMakingRoom = false;

  constructor(
    private readonly core: ChatCoreManager,
    private readonly hub: VLChatBinding,
  ) {
    this.rows = new SessionRows(
      core.circle,
      (row) => hub.tell('didSessionUpdate', row),
      () => this.findMissing(),
    );
    this.stopObserving = hub.addObserver(this);
    hub.sessions = this;
    this.inBackground(this.showMissingTexts());
  }

  /** Ends all changes to the list. */
  dispose(): void {
    this.rows.dispose();
    this.stopObserving();
    if (this.hub.sessions === this) this.hub.sessions = undefined;
  }

  get sessions() {
    return this.rows.home.rows;
  }

  get archivedSessions() {
    return this.rows.archived.rows;
  }

  sessionList(): Promise<ChatSessionModelISAR[]> {
    return this.rows.all();
  }

  getSessionModel(chatId: string): Promise<ChatSessionModelISAR | undefined> {
    return this.rows.get(chatId);
  }

  addSession(session: ChatSessionModelISAR): Promise<void> {
    const { chatId } = session;
    return this.rows.change({ chatId, changesOf: () => ({}), newRow: () => session });
  }

  clearUnreadCount(chatId: string): Promise<void> {
    return this.change(chatId, { unreadCount: 0 });
  }

  updateDraft(chatId: string, draft: string): Promise<void> {
    return this.change(chatId, { draft });
  }

  updateReplyDraft(chatId: string, replyMessageId: string): Promise<void> {
    return this.change(chatId, { replyMessageId });
  }

  updatePinStatus(chatId: string, alwaysTop: boolean): Promise<void> {
    return this.change(chatId, { alwaysTop });
  }

  updateArchiveStatus(chatId: string, isArchived: boolean): Promise<void> {
    return this.change(chatId, { isArchived });
  }

  updateMentionStatus(chatId: string, isMentioned: boolean): Promise<void> {
    return this.change(chatId, { isMentioned });
  }

  async deleteSession(chatId: string): Promise<void> {
    await this.deleteMessages(chatId);
    await this.rows.remove(chatId);
  }

  async removeEmptyChats(pubKey: string): Promise<void> {
    const { groups, messages } = this.core;
    for (const { privateGroupId: chatId } of groups.chatsOfTwo.joinedWith(pubKey)) {
      const row = await this.rows.get(chatId);
      if (!row || row.draft || row.contentType !== MessageType.system) continue;
      const lines = await messages.loadMessagesFromDB({ groupId: chatId, limit: FEW_NOTICES });
      const isWritten = lines.some(({ type }) => type !== MessageType.system);
      if (isWritten || lines.length === FEW_NOTICES) continue;
      const notices = lines.map(({ messageId }) => messageId);
      await messages.deleteMessagesFromDB(notices, { notify: false });
      // The first message may have come there meanwhile.
      if ((await this.rows.get(chatId)) === row) await this.rows.remove(chatId);
    }
  }

  async clearHistory(chatId: string): Promise<void> {
    await this.deleteMessages(chatId);
    const nothing = { unreadCount: 0, mentionMessageIds: [], reactionMessageIds: [] };
    await this.change(chatId, { ...nothing, content: '' });
  }

  didReceiveMessageCallback(message: MessageDBISAR): void {
    const arrival = this.arrivalOf(message);
    const changesOf = (row: ChatSessionModelISAR) =>
      this.found.has(message.messageId) ? {} : arrival.changesOf(row);
    this.inBackground(this.rows.change({ ...arrival, changesOf }));
    const group = this.core.groups.groups.get(message.groupId)?.value;
    if (group?.isDirectMessage && message.type !== MessageType.system)
      this.inBackground(this.removeEmptyChats(otherPubkey(group, this.core.account.currentPubKey)));
  }

  didChatMessageUpdateCallBack(message: MessageDBISAR): void {
    this.markIfSeen(message);
    this.inBackground(this.showChanged(message));
  }

  didMessageActionsCallBack(message: MessageDBISAR): void {
    const isOwn = message.sender === this.core.account.currentPubKey;
    if (isOwn && !this.hub.isMessageInOpenChat(message))
      this.inBackground(this.markReaction(message));
  }

  didMessageDeleteCallBack(messages: MessageDBISAR[]): void {
    const chatIds = new Set(messages.map((message) => this.chatIdOf(message)));
    for (const chatId of chatIds) this.inBackground(this.showNewestMessage(chatId));
    this.forgetMarksOf(messages);
  }

  deleteSessionCallback(chatIds: string[]): void {
    for (const chatId of chatIds) this.inBackground(this.rows.remove(chatId));
  }

  addMentionMessageCallback(chatId: string, messageId: string): void {
    const changesOf = ({ mentionMessageIds: ids }: ChatSessionModelISAR) =>
      ids.includes(messageId) ? {} : { mentionMessageIds: [...ids, messageId] };
    this.inBackground(this.rows.change({ chatId, changesOf }));
  }

  removeMentionMessageCallback(chatId: string): void {
    this.clearMarkers(chatId, 'mentionMessageIds');
  }

  removeReactionMessageCallback(chatId: string): void {
    this.clearMarkers(chatId, 'reactionMessageIds');
  }

  /** Marks a new reaction to a message, unless it is the user's own, from another device. */
  private async markReaction(message: MessageDBISAR): Promise<void> {
    const { account, notes } = this.core;
    const { messageId, reactionEventIds } = message;
    const reaction = await notes.get(reactionEventIds.at(-1) ?? '');
    if (!reaction || reaction.author === account.currentPubKey) return;
    const changesOf = ({ reactionMessageIds: ids }: ChatSessionModelISAR) =>
      ids.includes(messageId) ? {} : { reactionMessageIds: [...ids, messageId] };
    await this.rows.change({ chatId: this.chatIdOf(message), changesOf });
  }

  private forgetMarksOf(messages: MessageDBISAR[]): void {
    const gone = new Set(messages.map(({ messageId }) => messageId));
    const left = (ids: readonly string[]) =>
      ids.some((id) => gone.has(id)) ? ids.filter((id) => !gone.has(id)) : ids;
    const changesOf = ({ mentionMessageIds, reactionMessageIds }: ChatSessionModelISAR) => ({
      mentionMessageIds: left(mentionMessageIds),
      reactionMessageIds: left(reactionMessageIds),
    });
    for (const chatId of new Set(messages.map((message) => this.chatIdOf(message))))
      this.inBackground(this.rows.change({ chatId, changesOf }));
  }

  private clearMarkers(chatId: string, name: Markers): void {
    const changesOf = (row: ChatSessionModelISAR) => (row[name].length ? { [name]: [] } : {});
    this.inBackground(this.rows.change({ chatId, changesOf }));
  }

  private change(chatId: string, changes: Changes): Promise<void> {
    return this.rows.change({ chatId, changesOf: () => changes });
  }

  private async findMissing(): Promise<RowChange[]> {
    const messages = await findMissedMessages(this.core.circle);
    return messages.map((message) => {
      this.found.add(message.messageId);
      return this.arrivalOf(message);
    });
  }

  private arrivalOf(message: MessageDBISAR): RowChange {
    this.markIfSeen(message);
    const { currentPubKey: me } = this.core.account;
    const isUnread = isNews(message, me) && !this.hub.isMessageInOpenChat(message);
    const isMention = isUnread && this.isMentionedIn(message);
    const chatId = this.chatIdOf(message);
    return {
      chatId,
      changesOf: (row) => ({
        ...this.changesBy(message, row),
        unreadCount: row.unreadCount + Number(isUnread),
        mentionMessageIds: isMention
          ? [...row.mentionMessageIds, message.messageId].slice(-MOST_MENTIONS)
          : row.mentionMessageIds,
      }),
      newRow: () => this.newRow(chatId, message),
      isFoundAgain: (row) => message.createTime * 1000 > (row?.createTime ?? 0),
    };
  }

  private isMentionedIn({ type, decryptContent }: MessageDBISAR): boolean {
    const { currentPubKey: me } = this.core.account;
    const people = type === MessageType.text ? Nip27.decodeProfileMention(decryptContent) : [];
    return people.some(({ pubkey }) => pubkey === me);
  }

  private newRow(chatId: string, message: MessageDBISAR): ChatSessionModelISAR {
    const { account, contacts, groups } = this.core;
    const { currentPubKey: me } = account;
    const group = groups.groups.get(chatId)?.value;
    const other = group?.isDirectMessage
      ? otherPubkey(group, me)
      : contacts.secretChat.otherIn(chatId);
    const row = sessionOfMessage(message, other, me);
    if (account.me.strangers.includes(message.sender)) this.putAwayStrangers();
    return row;
  }

  /** Moves the oldest chats with strangers to the archive: thousands of them would bury those with friends. */
  private putAwayStrangers(): void {
    if (this.isMakingRoom) return;
    this.isMakingRoom = true;
    this.inBackground(this.makeRoom());
  }

  private async makeRoom(): Promise<void> {
    await nextTask(); // by then all rows of this moment are there
    this.isMakingRoom = false;
    const strangers = new Set(this.core.account.me.strangers);
    const rows = (await this.rows.all())
      .filter(({ alwaysTop, isArchived }) => !alwaysTop && !isArchived)
      .filter(({ sender }) => strangers.has(sender))
      .sort((one, other) => other.lastActivityTime - one.lastActivityTime);
    for (const { chatId } of rows.slice(MOST_STRANGERS))
      await this.updateArchiveStatus(chatId, true);
  }

  /** Returns nothing for a message that is older than the one that the row shows. */
  private changesBy(message: MessageDBISAR, row: ChatSessionModelISAR): Changes {
    const { contentSender: sender = '', contentType: type = '', groupId = '' } = row;
    const shown = { createTime: row.createTime / 1000, type, groupId, sender };
    if (comparePlaces(message, shown) < 0) return {};
    const time = message.createTime * 1000;
    const group = this.core.groups.groups.get(row.chatId)?.value;
    return {
      ...this.previewOf(message),
      isSingleChat: group?.members.length ? group.isDirectMessage : row.isSingleChat,
      createTime: time,
      lastActivityTime: Math.max(time, row.lastActivityTime),
    };
  }

  /** Marks a message as read that is the user's own, or arrives in the open chat. */
  private markIfSeen(message: MessageDBISAR): void {
    if (message.read) return;
    const { account, circle, messages } = this.core;
    const isSeen =
      message.sender === account.currentPubKey || this.hub.isMessageInOpenChat(message);
    if (!isSeen) return;
    const marking = messages.updateMessage(message.messageId, { read: true });
    circle.work.start('Marking a message as read', marking);
  }

  /** Reads the newest message if the row shows one of the same second, which may be another. */
  private async showChanged(message: MessageDBISAR): Promise<void> {
    const chatId = this.chatIdOf(message);
    const row = await this.rows.get(chatId);
    if (row?.createTime === message.createTime * 1000) return this.showNewestMessage(chatId);
    await this.rows.change({ chatId, changesOf: (newest) => this.changesBy(message, newest) });
  }

  /** Completes rows that come from earlier versions of the app, without their newest message or without `isWritten`. */
  private async showMissingTexts(): Promise<void> {
    const rows = await this.rows.all();
    for (const { chatId, isWritten } of rows)
      if (isWritten === undefined) await this.showNewestMessage(chatId);
  }

  /** Reads the newest message for a row: the one that it shows may be deleted. */
  private async showNewestMessage(chatId: string): Promise<void> {
    const row = await this.rows.get(chatId);
    if (!row) return;
    const place = row.groupId ? { groupId: row.groupId } : { receiver: chatId };
    const [newest] = await this.core.messages.loadMessagesFromDB({ ...place, limit: 1 });
    const preview = newest ? this.previewOf(newest) : { content: '', isWritten: true };
    // Something newer may have come meanwhile.
    const isSame = ({ createTime }: ChatSessionModelISAR) => createTime === row.createTime;
    const changesOf = (current: ChatSessionModelISAR) => (isSame(current) ? preview : {});
    await this.rows.change({ chatId, changesOf });
  }

  /** Deletes the messages of a chat on this device only. */
  private async deleteMessages(chatId: string): Promise<void> {
    const { messages } = this.core;
    const row = await this.rows.get(chatId);
    if (!row) return;
    if (row.groupId) return messages.deleteGroupMessagesFromDB(row.groupId);
    const found = await messages.loadMessagesFromDB({ receiver: chatId });
    const messageIds = found.map(({ messageId }) => messageId);
    await messages.deleteMessagesFromDB(messageIds, { notify: false });
  }

  /** Returns what a row shows of a message. Names are not in it, since they may change. */
  private previewOf(message: MessageDBISAR): Changes {
    const { sender, status, type } = message;
    const shown = this.hub.sessionMessageTextBuilder?.(message) ?? { content: '', isWritten: true };
    return { ...shown, contentType: type, contentSender: sender, contentStatus: status };
  }

  private chatIdOf(message: MessageDBISAR): string {
    return chatIdOf(message, this.core.account.currentPubKey);
  }

  private inBackground(change: Promise<void>): void {
    this.core.circle.work.start('Changing the list of chats', change);
  }
}
