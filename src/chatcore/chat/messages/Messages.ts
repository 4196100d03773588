import { Nip9 } from '../../../nostr/codecs/notes/Nip9.ts';
import type { OKEvent } from '../../../nostr/OKEvent.ts';
import { trace } from '../../../nostr/trace.ts';
import type { Write } from '../../../platform/SqlStore.ts';
import type { BlockList } from '../../account/BlockList.ts';
import type { OpenCircle } from '../../circle/OpenCircle.ts';
import { Records } from '../../common/database/Records.ts';
import { remove } from '../../common/database/recordType.ts';
import type { NoteDBISAR } from '../../moment/NoteDBISAR.ts';
import type { ZapRecordsDBISAR } from '../../moment/ZapRecordsDBISAR.ts';
import { FullSeconds } from './FullSeconds.ts';
import { MessageActions } from './MessageActions.ts';
import { MessageDBISAR, MessageStatus } from './MessageDBISAR.ts';
import { MessageType } from './MessageType.ts';
import { clausesFor, type MessageWindow } from './messageWindow.ts';

/** Each function is called once the change is in the database. */
export interface MessagesCallBacks {
  /** Somebody has reacted to the message, or paid for it. */
  actionsCallBack(message: MessageDBISAR): void;
  deleteCallBack(messages: MessageDBISAR[]): void;
}

/** The messages of all chats. */
export class Messages {
  readonly actions: MessageActions;
  private readonly records: Records<typeof MessageDBISAR.fields>;
  private readonly fullSeconds = new FullSeconds();

  constructor(
    private readonly circle: OpenCircle,
    private readonly blockList: BlockList,
    notes: Records<typeof NoteDBISAR.fields>,
    zapRecords: Records<typeof ZapRecordsDBISAR.fields>,
    private readonly callBacks: MessagesCallBacks,
  ) {
    this.records = new Records(circle.database, MessageDBISAR);
    this.actions = new MessageActions(circle, this.records, notes, zapRecords, (message) =>
      callBacks.actionsCallBack(message),
    );
  }

  /** Stores a message that has just been written here. Later changes go through `updateMessage`. */
  saveMessageToDB(message: MessageDBISAR): void {
    this.circle.database.saveToDB(MessageDBISAR, message);
  }

  /**
   * Stores a message that has come, in any kind of chat. Returns whether it was added: a known message stays as it is, and
   * those of blocked people are dropped, and what is too much for one second.
   */
  async addMessage(message: MessageDBISAR): Promise<boolean> {
    const { kind, messageId: id, sender } = message;
    const isBlocked = this.blockList.inBlockList(sender);
    if (isBlocked) trace('dropped', { kind, id }, 'its sender is blocked');
    return !isBlocked && this.hasRoomFor(message) && this.records.add(message);
  }

  /** For callers that store a message themselves, in a transaction with other things. Ask once for each. */
  hasRoomFor(message: MessageDBISAR): boolean {
    const hasRoom = this.fullSeconds.take(message);
    const { kind, messageId: id } = message;
    if (!hasRoom) trace('dropped', { kind, id }, 'its sender has dated too many into one second');
    return hasRoom;
  }

  /** Dates a notice later if its second is full: nobody may miss who has come into a group. */
  withRoomFor(notice: MessageDBISAR): MessageDBISAR {
    let dated = notice;
    while (!this.fullSeconds.take(dated)) dated = { ...dated, createTime: dated.createTime + 1 };
    return dated;
  }

  /** Changes the newest version and returns it. Returns nothing when the message is not there, or not any more. */
  updateMessage(
    messageId: string,
    changes: Partial<MessageDBISAR> | ((newest: MessageDBISAR) => Partial<MessageDBISAR>),
  ): Promise<MessageDBISAR | undefined> {
    return this.records.change(messageId, changes);
  }

  loadMessageDBFromDB(messageId: string): Promise<MessageDBISAR | undefined> {
    return this.records.get(messageId);
  }

  /** Returns them in the order of the ids, without those that are not stored. */
  loadMessageDBFromDBWithMsgIds(messageIds: readonly string[]): Promise<MessageDBISAR[]> {
    return this.records.getAll(messageIds);
  }

  loadMessagesFromDB(window: MessageWindow): Promise<MessageDBISAR[]> {
    const { database, signer } = this.circle;
    return database.find(MessageDBISAR, ...clausesFor(window, signer.publicKey));
  }

  /** Returns whether something that the user has written still waits for a relay or a server. */
  async hasUnsent(): Promise<boolean> {
    const isWaiting = 'WHERE status = ? AND type <> ? LIMIT 1';
    const values = [MessageStatus.sending, MessageType.system];
    return (await this.circle.database.find(MessageDBISAR, isWaiting, values)).length > 0;
  }

  async deleteMessagesFromDB(messageIds: readonly string[], { notify = true } = {}): Promise<void> {
    const messages = await this.loadMessageDBFromDBWithMsgIds(messageIds);
    await this.circle.database.write(deletionOf(messageIds));
    if (notify) this.tellDeletion(messages);
  }

  /** Tells that messages are gone, for callers that have deleted them in a transaction with other things. */
  tellDeletion(messages: MessageDBISAR[]): void {
    this.callBacks.deleteCallBack(messages);
  }

  async deleteGroupMessagesFromDB(groupId: string): Promise<void> {
    await this.circle.database.write(remove(MessageDBISAR, 'WHERE groupId = ?', [groupId]));
  }

  /** Deletes the messages of a chat that the user leaves. If the user comes back, its relay may still have them. */
  async forgetGroupMessages(groupId: string): Promise<void> {
    const messages = await this.loadMessagesFromDB({ groupId });
    await this.deleteGroupMessagesFromDB(groupId);
    await this.circle.eventCache.forget(messages.map(({ messageId }) => messageId));
  }

  /** Deletes a message for everybody. If no relay agrees to it, the message stays here, too. */
  async deleteMessageFromRelay(messageId: string): Promise<OKEvent> {
    const { connect, signer } = this.circle;
    const result = await connect.sendEvent(await Nip9.encode({ eventIds: [messageId] }, signer));
    if (result.status) await this.deleteMessagesFromDB([messageId]);
    return result;
  }
}

export function deletionOf(messageIds: readonly string[]): Write {
  const isOneOf = 'WHERE messageId IN (SELECT value FROM json_each(?))';
  return remove(MessageDBISAR, isOneOf, [JSON.stringify(messageIds)]);
}
