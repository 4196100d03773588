import type { ChatCoreManager } from '../chatcore/ChatCoreManager.ts';
import type { MessageDBISAR } from '../chatcore/chat/messages/MessageDBISAR.ts';
import { MessageType } from '../chatcore/chat/messages/MessageType.ts';
import { remove } from '../chatcore/common/database/recordType.ts';
import {
  ChatSessionModelISAR,
  chatIdOf,
  sessionOfMessage,
} from '../vl_common/hub/ChatSessionModelISAR.ts';
import type { SessionKeeper } from '../vl_common/hub/SessionKeeper.ts';
import type { VLChatBinding } from '../vl_common/hub/VLChatBinding.ts';
import type { VLChatObserver } from '../vl_common/hub/VLChatObserver.ts';
import { getUserShowName } from '../vl_common/utils/getUserShowName.ts';
import type { Localized } from '../vl_localizable/Localized.ts';
import { SessionOrder } from './SessionOrder.ts';

/** The database is read in pages: the first one is on the screen while the others follow. */
const PAGE = 200;

type Changes = Partial<ChatSessionModelISAR>;

/**
 * The list of chats of one stay in a circle. It holds all rows, so that each change is made to the newest version, and
 * the first two messages of a chat find the same row. What comes before the rows are read waits for them.
 */
export class SessionListDataController implements SessionKeeper, VLChatObserver {
  private readonly home = new SessionOrder();
  private readonly archived = new SessionOrder();
  readonly sessions = this.home.rows;
  readonly archivedSessions = this.archived.rows;
  private readonly rows = new Map<string, ChatSessionModelISAR>();
  private readonly loaded: Promise<void>;
  private readonly stopObserving: () => void;
  private isOver = false;

  constructor(
    private readonly core: ChatCoreManager,
    private readonly hub: VLChatBinding,
    private readonly localized: Localized,
  ) {
    const { work } = core.circle;
    this.loaded = work.track(this.load());
    work.start('Reading the chats', this.loaded);
    this.stopObserving = hub.addObserver(this);
    hub.sessions = this;
  }

  /** From then on nothing changes any more. */
  dispose(): void {
    this.isOver = true;
    this.stopObserving();
    if (this.hub.sessions === this) this.hub.sessions = undefined;
  }

  async sessionList(): Promise<ChatSessionModelISAR[]> {
    await this.loaded;
    return [...this.rows.values()];
  }

  async getSessionModel(chatId: string): Promise<ChatSessionModelISAR | undefined> {
    await this.loaded;
    return this.rows.get(chatId);
  }

  clearUnreadCount(chatId: string): Promise<void> {
    return this.change(chatId, () => ({ unreadCount: 0 }));
  }

  updateDraft(chatId: string, draft: string): Promise<void> {
    return this.change(chatId, () => ({ draft }));
  }

  updateReplyDraft(chatId: string, replyMessageId: string): Promise<void> {
    return this.change(chatId, () => ({ replyMessageId }));
  }

  updatePinStatus(chatId: string, alwaysTop: boolean): Promise<void> {
    return this.change(chatId, () => ({ alwaysTop }));
  }

  updateArchiveStatus(chatId: string, isArchived: boolean): Promise<void> {
    return this.change(chatId, () => ({ isArchived }));
  }

  updateMentionStatus(chatId: string, isMentioned: boolean): Promise<void> {
    return this.change(chatId, () => ({ isMentioned }));
  }

  deleteSessions(chatIds: readonly string[]): Promise<void> {
    return this.whenLoaded(async () => {
      for (const chatId of chatIds) {
        this.rows.delete(chatId);
        this.home.remove(chatId);
        this.archived.remove(chatId);
      }
      const isOneOf = 'WHERE chatId IN (SELECT value FROM json_each(?))';
      const parameters = [JSON.stringify(chatIds)];
      await this.core.circle.database.write(remove(ChatSessionModelISAR, isOneOf, parameters));
    });
  }

  didReceiveMessageCallback(message: MessageDBISAR): void {
    const isRead = this.markIfSeen(message);
    this.inBackground(this.whenLoaded(() => this.takeMessage(message, isRead)));
  }

  didChatMessageUpdateCallBack(message: MessageDBISAR): void {
    this.markIfSeen(message);
    this.inBackground(this.change(this.chatIdOf(message), (row) => this.changesBy(message, row)));
  }

  didMessageDeleteCallBack(messages: MessageDBISAR[]): void {
    const chatIds = new Set(messages.map((message) => this.chatIdOf(message)));
    for (const chatId of chatIds) this.inBackground(this.showNewestMessage(chatId));
  }

  deleteSessionCallback(chatIds: string[]): void {
    this.inBackground(this.deleteSessions(chatIds));
  }

  addMentionMessageCallback(chatId: string, messageId: string): void {
    const add = ({ mentionMessageIds: ids }: ChatSessionModelISAR) => ({
      mentionMessageIds: ids.includes(messageId) ? ids : [...ids, messageId],
    });
    this.inBackground(this.change(chatId, add));
  }

  removeMentionMessageCallback(chatId: string): void {
    const clear = ({ mentionMessageIds: ids }: ChatSessionModelISAR) => ({
      mentionMessageIds: ids.length ? [] : ids,
    });
    this.inBackground(this.change(chatId, clear));
  }

  removeReactionMessageCallback(chatId: string): void {
    const clear = ({ reactionMessageIds: ids }: ChatSessionModelISAR) => ({
      reactionMessageIds: ids.length ? [] : ids,
    });
    this.inBackground(this.change(chatId, clear));
  }

  private async load(): Promise<void> {
    await this.loadInto(this.home, false);
    await this.loadInto(this.archived, true);
  }

  /** Nobody else writes rows, so the pages fit together. */
  private async loadInto(order: SessionOrder, isArchived: boolean): Promise<void> {
    const { database } = this.core.circle;
    const clauses =
      'WHERE isArchived = ? ORDER BY alwaysTop DESC, lastActivityTime DESC LIMIT ? OFFSET ?';
    let page: ChatSessionModelISAR[];
    let count = 0;
    do {
      const parameters = [Number(isArchived), PAGE, count];
      page = await database.find(ChatSessionModelISAR, clauses, parameters);
      for (const row of page) this.rows.set(row.chatId, row);
      order.append(page);
      count += page.length;
    } while (page.length === PAGE && !this.isOver);
  }

  private async whenLoaded(run: () => void | Promise<void>): Promise<void> {
    await this.loaded;
    if (!this.isOver) await run();
  }

  private change(chatId: string, changesOf: (row: ChatSessionModelISAR) => Changes): Promise<void> {
    return this.whenLoaded(() => {
      const row = this.rows.get(chatId);
      if (!row) return;
      const changed = { ...row, ...changesOf(row) };
      const names = Object.keys(changed) as (keyof ChatSessionModelISAR)[];
      if (names.some((name) => changed[name] !== row[name])) this.save(changed);
    });
  }

  private save(row: ChatSessionModelISAR): void {
    this.core.circle.database.saveToDB(ChatSessionModelISAR, row);
    this.rows.set(row.chatId, row);
    const [shown, other] = row.isArchived ? [this.archived, this.home] : [this.home, this.archived];
    shown.put(row);
    other.remove(row.chatId);
    this.hub.tell('didSessionUpdate', row);
  }

  /** An archived chat stays where it is. */
  private takeMessage(message: MessageDBISAR, isRead: boolean): void {
    const chatId = this.chatIdOf(message);
    const row = this.rows.get(chatId) ?? this.newRow(chatId, message);
    const unreadCount = row.unreadCount + Number(!isRead);
    this.save({ ...row, ...this.changesBy(message, row), unreadCount });
  }

  private newRow(chatId: string, message: MessageDBISAR): ChatSessionModelISAR {
    const { account, groups } = this.core;
    return sessionOfMessage(message, groups.groups.get(chatId)?.value, account.currentPubKey);
  }

  /** One that comes late is not shown. Of two in the same second it is the later one. */
  private changesBy(message: MessageDBISAR, row: ChatSessionModelISAR): Changes {
    const time = message.createTime * 1000;
    if (time < row.createTime) return {};
    const content = this.subtitleOf(message, row.isSingleChat);
    return { content, createTime: time, lastActivityTime: Math.max(time, row.lastActivityTime) };
  }

  /** The user's own messages, and those that arrive before their eyes, are read. */
  private markIfSeen(message: MessageDBISAR): boolean {
    if (message.read) return true;
    const { account, circle, messages } = this.core;
    const isSeen =
      message.sender === account.currentPubKey || this.hub.isMessageInOpenChat?.(message) === true;
    if (isSeen) {
      const marking = messages.updateMessage(message.messageId, { read: true });
      circle.work.start('Marking a message as read', marking);
    }
    return isSeen;
  }

  /** The row may show one of the messages that are gone. */
  private async showNewestMessage(chatId: string): Promise<void> {
    const { messages } = this.core;
    const row = await this.getSessionModel(chatId);
    if (!row) return;
    const place = row.groupId ? { groupId: row.groupId } : { receiver: chatId };
    const [newest] = await messages.loadMessagesFromDB({ ...place, limit: 1 });
    const content = newest ? this.subtitleOf(newest, row.isSingleChat) : '';
    await this.change(chatId, () => ({ content }));
  }

  /** In a group with the name of whoever wrote it. */
  private subtitleOf(message: MessageDBISAR, isSingleChat: boolean): string {
    const text = this.hub.sessionMessageTextBuilder?.(message) ?? '';
    if (isSingleChat || message.type === MessageType.system) return text;
    const name = this.senderDisplayName(message.sender);
    return name ? `${name}: ${text}` : text;
  }

  private senderDisplayName(pubkey: string): string {
    const { currentPubKey, userCache } = this.core.account;
    if (pubkey === currentPubKey) return this.localized.text('vl_chat.you');
    const user = userCache.get(pubkey)?.value;
    return user ? getUserShowName(user) : '';
  }

  private chatIdOf(message: MessageDBISAR): string {
    return chatIdOf(message, this.core.account.currentPubKey);
  }

  private inBackground(change: Promise<void>): void {
    this.core.circle.work.start('Changing the list of chats', change);
  }
}
