import { currentUnixTimestampSeconds } from '../../../nostr/currentUnixTimestampSeconds.ts';
import { failureOf } from '../../../nostr/failureOf.ts';
import type { OKEvent } from '../../../nostr/OKEvent.ts';
import { Failure } from '../../../platform/Failure.ts';
import { messageOf } from '../../../platform/messageOf.ts';
import { nameOfError } from '../../../platform/nameOfError.ts';
import type { OpenCircle } from '../../circle/OpenCircle.ts';
import { update } from '../../common/database/recordType.ts';
import type { Repetition } from '../../common/thread/Repetition.ts';
import { type ChatType, MessageDBISAR, MessageStatus } from './MessageDBISAR.ts';
import type { Messages } from './Messages.ts';
import {
  type MessageListener,
  type Outgoing,
  OutgoingRecord,
  storeOutgoing,
} from './OutgoingRecord.ts';
import type { SendOptions } from './outgoingMessage.ts';

interface Answer extends Omit<OKEvent, 'eventId'> {
  /** Why this device has not sent it, as the name of a failure. */
  reason?: string;
}

/** How messages get from here into one kind of chat. */
export interface Way {
  readonly chatType: ChatType;
  /**
   * Whether the relay is there, and everything is known that has happened in the chat. Before that, people who have been
   * removed meanwhile could still read the message.
   */
  isOpen(message: MessageDBISAR): boolean;
  /** Returns everybody who could read the message if it went now. */
  readersOf(message: MessageDBISAR): readonly string[];
  /** Brings to the relay what has to be there before a message that has waited. */
  prepare(message: MessageDBISAR): Promise<unknown>;
  /** Stores the message, then sends it. Fails when it cannot be encrypted: then it is not stored. */
  deliver(outgoing: Outgoing): Promise<Answer>;
}

/**
 * The user's messages that no relay has answered yet, also across restarts. They are sent by themselves, in the order of
 * writing. The event around a message is made anew each time, for the people who are in the chat by then. The event inside
 * stays the same, so that everybody reads it once.
 */
export class UnsentMessages {
  private readonly underWay = new Set<string>();
  /** For a relay that is connected and silent. One that comes back gets everything anyway. */
  private readonly repetition: Repetition;

  constructor(
    private readonly circle: OpenCircle,
    private readonly messages: Messages,
    private readonly way: Way,
    private readonly listener: MessageListener,
  ) {
    this.repetition = circle.work.repeating(() => this.sendSoon());
  }

  /** A new message. Resolves with what the relay says, or without an answer when the message has to wait. */
  send(record: MessageDBISAR, options: SendOptions = {}): Promise<OKEvent> {
    return this.circle.work.track(this.begin(record, options));
  }

  /**
   * Stores a message whose file is still on its way to a server. Its event is made when the file is there, and then
   * replaces it. With an event before that, the user would be asked twice to sign.
   */
  async hold(record: MessageDBISAR, { isLocal, ...storing }: SendOptions = {}): Promise<void> {
    const { circle, listener, way } = this;
    const { writtenFor = way.readersOf(record) } = record;
    const held = isLocal
      ? { ...record, status: MessageStatus.sent, writtenFor: undefined }
      : { ...record, status: MessageStatus.sending, writtenFor };
    await storeOutgoing(new OutgoingRecord(held, listener, storing), circle.database);
  }

  /** Sends everything that waits and can go. Call it when a relay can be reached again. */
  sendSoon(): void {
    this.circle.work.start('Sending what has waited', this.sendWaiting());
  }

  private async begin(
    record: MessageDBISAR,
    { isLocal, replaceMessageId, ...storing }: SendOptions,
  ): Promise<OKEvent> {
    const { circle, listener, messages, way } = this;
    const eventId = record.messageId;
    const replaced = replaceMessageId
      ? await messages.loadMessageDBFromDB(replaceMessageId)
      : undefined;
    if (replaceMessageId && !replaced)
      return { eventId, ...refusal(new Error('The message to be replaced was not found')) };
    const circumstances = { replaced, ...storing };
    if (isLocal) {
      const note = { ...record, status: MessageStatus.sent };
      await storeOutgoing(new OutgoingRecord(note, listener, circumstances), circle.database);
      return { eventId, status: true, message: '' };
    }
    const wasHeld = replaced?.writtenFor !== undefined;
    const writtenFor = replaced?.writtenFor ?? way.readersOf(record);
    const outgoing = new OutgoingRecord({ ...record, writtenFor }, listener, circumstances);
    // While the message was held, somebody may have joined. So it is checked like one that has waited.
    if (way.isOpen(record) && !wasHeld) return this.deliver(outgoing);
    await storeOutgoing(outgoing, circle.database);
    if (way.isOpen(record)) this.sendSoon(); // it has opened meanwhile
    return { eventId, status: false, message: 'The message waits', isUnanswered: true };
  }

  /** Earlier versions did not store for whom a message was written. Such a message fails. */
  private async sendWaiting(): Promise<void> {
    const { chatType } = this.way;
    const isComplete = "plaintEvent != ''";
    const waits = 'status = ? AND (writtenFor IS NOT NULL OR groupEventId IS NOT NULL)';
    const waiting = await this.circle.database.find(
      MessageDBISAR,
      `WHERE ${waits} AND ${isComplete} AND chatType = ? ORDER BY createTime`,
      [MessageStatus.sending, chatType],
    );
    const chatOf = ({ groupId, receiver }: MessageDBISAR) => groupId || receiver;
    const sendAll = (chat: string) => this.sendAll(waiting.filter((one) => chatOf(one) === chat));
    await Promise.all([...new Set(waiting.map(chatOf))].map(sendAll));
  }

  /** Sends messages of one chat. They are encrypted in order, and none waits for the relay's answer to another one. */
  private async sendAll(messages: MessageDBISAR[]): Promise<void> {
    const [first] = messages;
    if (!first || !this.way.isOpen(first)) return;
    await this.way.prepare(first);
    const free = messages.filter(({ messageId }) => !this.underWay.has(messageId));
    await Promise.all(free.map((message) => this.sendStored(message)));
  }

  private async sendStored(message: MessageDBISAR): Promise<void> {
    const { messageId, writtenFor = [] } = message;
    if (!this.way.isOpen(message)) return;
    const isForAll = this.way.readersOf(message).every((reader) => writtenFor.includes(reader));
    if (isForAll) await this.deliver(this.waiting(message));
    else
      await this.finish(
        messageId,
        refusal(new Failure('NewReaderError', 'Somebody has joined since')),
      );
  }

  /** A message that waits is stored already: only what has changed is written. */
  private waiting(record: MessageDBISAR): Outgoing {
    const { messageId } = record;
    return {
      record,
      writes: async (changes) => {
        if (!changes) return [];
        const newest = await this.messages.loadMessageDBFromDB(messageId);
        // The user has deleted it a moment ago, or the relay has shown that it has the message.
        if (newest?.status !== MessageStatus.sending) throw new Error('The message does not wait');
        return [update(MessageDBISAR, changes, 'WHERE messageId = ?', [messageId])];
      },
      tell: () => {},
    };
  }

  private async deliver(outgoing: Outgoing): Promise<OKEvent> {
    const { messageId } = outgoing.record;
    this.underWay.add(messageId);
    try {
      return await this.finish(messageId, await this.answerTo(outgoing));
    } finally {
      this.underWay.delete(messageId);
    }
  }

  private async answerTo(outgoing: Outgoing): Promise<Answer> {
    try {
      return await this.way.deliver(outgoing);
    } catch (error) {
      await storeOutgoing(outgoing, this.circle.database);
      return refusal(error);
    }
  }

  /**
   * A message that has come back from the relay stays sent, whatever the relay answers. One that fails moves to the end of the
   * chat: it may have waited until others have written much, and nobody would look for it there.
   */
  private async finish(eventId: string, answer: Answer): Promise<OKEvent> {
    const { status, message, isUnanswered } = answer;
    if (isUnanswered) {
      this.repetition.soon();
      return { ...answer, eventId };
    }
    const { failed, sent } = MessageStatus;
    const { reason = failureOf(answer).name } = answer;
    const sendOkEvent = JSON.stringify(['OK', eventId, status, message, status ? '' : reason]);
    const done = { writtenFor: undefined, sendOkEvent };
    const finished = await this.messages.updateMessage(eventId, ({ createTime, status: known }) => {
      if (status || known === sent) return { ...done, status: sent };
      const now = currentUnixTimestampSeconds();
      return { ...done, status: failed, createTime: Math.max(createTime, now) };
    });
    if (finished) this.listener.changed(finished, eventId);
    return { ...answer, eventId, status: finished ? finished.status === sent : status };
  }
}

function refusal(error: unknown): Answer {
  return { status: false, message: messageOf(error), reason: nameOfError(error) };
}
