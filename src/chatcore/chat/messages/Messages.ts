import type { OpenCircle } from '../../circle/OpenCircle.ts';
import { remove } from '../../common/database/recordType.ts';
import { MessageDBISAR } from './MessageDBISAR.ts';
import type { MessageType } from './MessageType.ts';

/** Whatever it speaks of can already be read from the database. */
export interface MessagesCallBacks {
  /** Somebody has reacted to the message, or paid for it. */
  actionsCallBack(message: MessageDBISAR): void;
  deleteCallBack(messages: MessageDBISAR[]): void;
}

/** Which messages are wanted: what is left out, or empty, does not matter. */
export interface MessageWindow {
  groupId?: string;
  /** The other one of two people. */
  receiver?: string;
  messageTypes?: MessageType[];
  /** In seconds: only earlier ones, and only later ones. */
  until?: number;
  since?: number;
  limit?: number;
}

/** The messages of all chats. */
export class Messages {
  constructor(
    private readonly circle: OpenCircle,
    private readonly callBacks: MessagesCallBacks,
  ) {}

  /** For a new one. What changes later goes through `updateMessage`. */
  saveMessageToDB(message: MessageDBISAR): void {
    this.circle.database.saveToDB(MessageDBISAR, message);
  }

  /** Changes the newest version, and gives it. Nothing when the message is not there. */
  async updateMessage(
    messageId: string,
    changes: Partial<MessageDBISAR>,
  ): Promise<MessageDBISAR | undefined> {
    const message = await this.loadMessageDBFromDB(messageId);
    if (!message) return undefined;
    const updated = { ...message, ...changes };
    this.saveMessageToDB(updated);
    return updated;
  }

  async loadMessageDBFromDB(messageId: string): Promise<MessageDBISAR | undefined> {
    return (await this.loadMessageDBFromDBWithMsgIds([messageId]))[0];
  }

  /** In the order of the ids, without those that nobody has stored. */
  async loadMessageDBFromDBWithMsgIds(messageIds: string[]): Promise<MessageDBISAR[]> {
    const found = await this.circle.database.find(
      MessageDBISAR,
      'WHERE messageId IN (SELECT value FROM json_each(?))',
      [JSON.stringify(messageIds)],
    );
    const messages = new Map(found.map((message) => [message.messageId, message]));
    return messageIds.flatMap((id) => messages.get(id) ?? []);
  }

  /**
   * The newest first; with `since` the oldest first. A page ends with a whole second, so it may be longer than `limit`:
   * the next one starts at the time of its last message.
   */
  async loadMessagesFromDB(window: MessageWindow): Promise<MessageDBISAR[]> {
    const { groupId, receiver, messageTypes = [], until, since, limit } = window;
    const me = this.circle.signer.publicKey;
    const conditions = ['messageId > ?'];
    const parameters: (string | number)[] = [''];
    const where = (condition: string, ...values: (string | number)[]) => {
      conditions.push(condition);
      parameters.push(...values);
    };
    if (groupId) where('groupId = ?', groupId);
    if (receiver)
      where('(sender, receiver) IN (VALUES (?, ?), (?, ?))', receiver, me, me, receiver);
    if (messageTypes.length)
      where('type IN (SELECT value FROM json_each(?))', JSON.stringify(messageTypes));
    if (until !== undefined) where('createTime < ?', until);
    if (since !== undefined) where('createTime > ?', since);
    const order = since === undefined ? 'DESC' : 'ASC';
    return this.circle.database.find(
      MessageDBISAR,
      `WHERE ${conditions.join(' AND ')} ORDER BY createTime ${order}, id ${order} LIMIT ?`,
      [...parameters, limit ?? -1],
    );
  }

  async deleteMessagesFromDB(messageIds: string[], { notify = true } = {}): Promise<void> {
    const messages = await this.loadMessageDBFromDBWithMsgIds(messageIds);
    const isOneOf = 'WHERE messageId IN (SELECT value FROM json_each(?))';
    await this.circle.database.write(remove(MessageDBISAR, isOneOf, [JSON.stringify(messageIds)]));
    if (notify) this.callBacks.deleteCallBack(messages);
  }

  async deleteGroupMessagesFromDB(groupId: string): Promise<void> {
    await this.circle.database.write(remove(MessageDBISAR, 'WHERE groupId = ?', [groupId]));
  }
}
