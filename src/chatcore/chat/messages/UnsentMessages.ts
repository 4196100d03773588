import type { OKEvent } from '../../../nostr/OKEvent.ts';
import { messageOf } from '../../../platform/messageOf.ts';
import type { OpenCircle } from '../../circle/OpenCircle.ts';
import { update } from '../../common/database/recordType.ts';
import { type ChatType, MessageDBISAR, MessageStatus } from './MessageDBISAR.ts';
import type { Messages } from './Messages.ts';
import {
  type MessageListener,
  type Outgoing,
  OutgoingRecord,
  storeOutgoing,
} from './OutgoingRecord.ts';
import type { SendOptions } from './outgoingMessage.ts';

type Answer = Omit<OKEvent, 'eventId'>;

const REPETITION_DELAY = 30_000;

/** How messages get from here into one kind of chat. */
export interface Way {
  readonly chatType: ChatType;
  /**
   * Whether the relay is there, and all is known that has happened in the chat. A moment earlier, whoever has been removed
   * meanwhile could still read the message.
   */
  isOpen(message: MessageDBISAR): boolean;
  /** Everybody who could read the message if it went now. */
  readersOf(message: MessageDBISAR): readonly string[];
  /** Brings to the relay what has to be there before a message that has waited. */
  prepare(message: MessageDBISAR): Promise<void>;
  /** Stores the message, then sends it. Fails when it cannot be encrypted: then it is not stored. */
  deliver(outgoing: Outgoing): Promise<Answer>;
}

/**
 * What the user has written and no relay has answered yet: messages that are on their way, and those that wait for it, also
 * across restarts. They go by themselves, in the order of writing. Whatever carries them is made anew each time, for those
 * who are there now; the event inside stays the same, so that everybody reads it once.
 */
export class UnsentMessages {
  private readonly underWay = new Set<string>();
  /** A relay that comes back gets everything anyway. This one is there, and silent. */
  private readonly repeatLater: () => void;

  constructor(
    private readonly circle: OpenCircle,
    private readonly messages: Messages,
    private readonly way: Way,
    private readonly listener: MessageListener,
  ) {
    this.repeatLater = circle.work.later(() => this.sendSoon(), REPETITION_DELAY);
  }

  /** A new message. Resolves with what the relay says, or without an answer when the message has to wait. */
  send(record: MessageDBISAR, options: SendOptions = {}): Promise<OKEvent> {
    return this.circle.work.track(this.begin(record, options));
  }

  /**
   * Keeps the place of a message whose file is still on its way to a server. Its event is made afterwards, and replaces it:
   * who was asked to sign before would be asked twice.
   */
  async hold(record: MessageDBISAR, { isLocal, ...storing }: SendOptions = {}): Promise<void> {
    const { circle, listener, way } = this;
    const held = isLocal
      ? { ...record, status: MessageStatus.sent }
      : { ...record, status: MessageStatus.sending, writtenFor: way.readersOf(record) };
    await storeOutgoing(new OutgoingRecord(held, listener, storing), circle.database);
  }

  /** Whatever waits and can go. For the moment when a way opens. */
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
      return { eventId, ...refusal('The message to be replaced was not found') };
    const circumstances = { replaced, ...storing };
    if (isLocal) {
      const note = { ...record, status: MessageStatus.sent };
      await storeOutgoing(new OutgoingRecord(note, listener, circumstances), circle.database);
      return { eventId, status: true, message: '' };
    }
    const wasHeld = replaced?.writtenFor !== undefined;
    const writtenFor = replaced?.writtenFor ?? way.readersOf(record);
    const outgoing = new OutgoingRecord({ ...record, writtenFor }, listener, circumstances);
    // Somebody may have joined while it was held: then it goes like one that has waited.
    if (way.isOpen(record) && !wasHeld) return this.deliver(outgoing);
    await storeOutgoing(outgoing, circle.database);
    if (way.isOpen(record)) this.sendSoon(); // since a moment ago
    return { eventId, status: false, message: 'The message waits', isUnanswered: true };
  }

  /** Earlier versions did not note whom a message was for: then it counts as not sent. */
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

  /** Of one chat. They are encrypted in their order, and none waits for the relay's answer to another one. */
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
    else await this.finish(messageId, refusal('Somebody has joined since it was written'));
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
      return refusal(messageOf(error));
    }
  }

  /** The relay may have shown already that it has the message, whatever it answers. */
  private async finish(eventId: string, answer: Answer): Promise<OKEvent> {
    const { status, message, isUnanswered } = answer;
    if (isUnanswered) {
      this.repeatLater();
      return { ...answer, eventId };
    }
    const { failed, sent } = MessageStatus;
    const sendOkEvent = JSON.stringify(['OK', eventId, status, message]);
    const finished = await this.messages.updateMessage(eventId, (newest) => ({
      status: status || newest.status === sent ? sent : failed,
      writtenFor: undefined,
      sendOkEvent,
    }));
    if (finished) this.listener.changed(finished, eventId);
    return { ...answer, eventId, status: finished ? finished.status === sent : status };
  }
}

function refusal(message: string): Answer {
  return { status: false, message };
}
