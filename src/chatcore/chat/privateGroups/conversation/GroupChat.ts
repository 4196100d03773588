import type { Alongside } from '../../../../mls/MlsEngine.ts';
import { Nip17 } from '../../../../nostr/codecs/chats/Nip17.ts';
import { Nip29 } from '../../../../nostr/codecs/chats/Nip29.ts';
import { DELETION, Nip9 } from '../../../../nostr/codecs/notes/Nip9.ts';
import { currentUnixTimestampSeconds } from '../../../../nostr/currentUnixTimestampSeconds.ts';
import { Event } from '../../../../nostr/Event.ts';
import type { OKEvent } from '../../../../nostr/OKEvent.ts';
import { Failure } from '../../../../platform/Failure.ts';
import { messageOf } from '../../../../platform/messageOf.ts';
import { inTime } from '../../../common/thread/inTime.ts';
import { PrivateDelivery } from '../../contacts/PrivateDelivery.ts';
import { LARGEST_CLOCK_FAULT } from '../../messages/believableTime.ts';
import { ChatType, MessageDBISAR, MessageStatus } from '../../messages/MessageDBISAR.ts';
import { getContent, getSubContent } from '../../messages/messageContent.ts';
import {
  type OutgoingMessage,
  recordOutgoing,
  type SendOptions,
} from '../../messages/outgoingMessage.ts';
import type { GroupDBISAR } from '../GroupDBISAR.ts';
import type { GroupParts } from '../GroupParts.ts';
import { OutgoingRecord } from './OutgoingRecord.ts';

/** A connection that is lost for a moment does not make a message fail. */
const LONGEST_RECONNECT = 10_000;

export interface GroupMessage extends OutgoingMessage {
  privateGroupId: string;
}

/** What the user writes to groups. */
export class GroupChat {
  /** Of what the user has written to each group; it may not be stored yet. */
  private readonly lastTimes = new Map<string, number>();
  private readonly delivery: PrivateDelivery;

  constructor(private readonly parts: GroupParts) {
    this.delivery = new PrivateDelivery(parts.circle, parts.account);
  }

  /** Fails when the user is not in the group. */
  async getSendPrivateGroupMessageEvent(message: GroupMessage): Promise<Event> {
    const { type, content, contentOverride, replyId, encryptedFile, privateGroupId } = message;
    const { records, circle } = this.parts;
    const group = records.get(privateGroupId);
    if (!group?.members.length || !records.checkInMyGroupList(privateGroupId))
      throw new Failure('NotInGroupError', 'You are not in this group');
    const draft = {
      content: getContent(type, content, contentOverride),
      subContent: getSubContent(type, content),
      replyId,
    };
    const createdAt = await this.nextTime(privateGroupId);
    if (group.isMLSGroup && !encryptedFile) {
      const { groupId } = group;
      const reply = { ...draft, groupId, createAt: createdAt };
      return Nip29.encodeGroupMessageReply(reply, circle.signer);
    }
    const members = [...group.members];
    const inner = { ...draft, members, subject: group.name, encryptedFile, createdAt };
    return Nip17.encodeInnerEvent(inner, circle.signer);
  }

  /** `event` is the one that `getSendPrivateGroupMessageEvent` has made of the message. */
  sendPrivateGroupMessage(
    message: GroupMessage,
    event: Event,
    options: SendOptions = {},
  ): Promise<OKEvent> {
    const { messages } = this.parts;
    return messages.trackSending(event.id, () => this.send(message, event, options));
  }

  /** Fails when the event cannot be encrypted. Otherwise the relay's answer counts. */
  async sendMessageToMLSGroup(
    { mlsGroupId }: GroupDBISAR,
    event: Event,
    expiration?: string,
  ): Promise<OKEvent> {
    const { engine } = this.parts.circle;
    if (!mlsGroupId) return { eventId: '', status: false, message: 'invalid mls group' };
    return this.publish((await engine.createMessageForGroup(mlsGroupId, event, expiration)).event);
  }

  /** Nothing goes here when the others were to delete the messages, too, and could not be told. */
  async deleteMLSGroupMessages(
    messageIds: readonly string[],
    group: GroupDBISAR,
    alsoForOthers: boolean,
  ): Promise<OKEvent> {
    if (alsoForOthers) {
      const { signer } = this.parts.circle;
      const tags = Nip9.toTags([...messageIds]);
      const createdAt = await this.nextTime(group.privateGroupId);
      const draft = { kind: DELETION, tags, createdAt };
      const result = await this.sendMessageToMLSGroup(group, await Event.from(draft, signer));
      if (!result.status) return result;
    }
    await this.parts.messages.deleteMessagesFromDB(messageIds);
    return { eventId: '', status: true, message: '' };
  }

  /**
   * For messages from before the app was closed in the middle of sending. By now the relay has brought back those that
   * it has.
   */
  async giveUpUnanswered(): Promise<void> {
    const { callBacks, circle, messages } = this.parts;
    const isUnanswered = 'WHERE status = ? AND groupEventId IS NOT NULL';
    const found = await circle.database.find(MessageDBISAR, isUnanswered, [MessageStatus.sending]);
    for (const { messageId } of found.filter(
      (message) => !messages.underWay.has(message.messageId),
    )) {
      const failed = await messages.updateMessage(messageId, { status: MessageStatus.failed });
      if (failed) callBacks.groupMessageUpdateCallBack(failed, messageId);
    }
  }

  private async send(
    message: GroupMessage,
    event: Event,
    { isLocal = false, replaceMessageId, alongside }: SendOptions,
  ): Promise<OKEvent> {
    const { callBacks, circle, messages, records } = this.parts;
    const answer = (status: boolean, text = '') => ({ eventId: event.id, status, message: text });
    const { privateGroupId } = message;
    const replaced = replaceMessageId
      ? await messages.loadMessageDBFromDB(replaceMessageId)
      : undefined;
    if (replaceMessageId && !replaced)
      return answer(false, 'The message to be replaced was not found');
    const place = { groupId: privateGroupId, chatType: ChatType.privateGroup };
    const record = recordOutgoing(message, event, place);
    const outgoing = new OutgoingRecord(record, replaced, callBacks, alongside);

    const group = records.getPrivateGroupNotifier(privateGroupId).value;
    if (group.mlsGroupId && !isLocal) return this.encryptAndSend(group.mlsGroupId, event, outgoing);
    await circle.database.write(...outgoing.writes());
    outgoing.tell();
    if (isLocal) return answer(true);
    return this.finish(event, await this.delivery.deliverToAll(event, group.members));
  }

  /** The message is stored together with the key that it uses up, before anybody can read it. */
  private async encryptAndSend(
    mlsGroupId: Uint8Array,
    event: Event,
    outgoing: OutgoingRecord,
  ): Promise<OKEvent> {
    const { database, engine } = this.parts.circle;
    const save: Alongside<{ event: Event }> = ({ event: { id } }) =>
      database.alongside(...outgoing.writes({ groupEventId: id }));
    let made: { event: Event };
    try {
      made = await engine.createMessageForGroup(mlsGroupId, event, undefined, save);
    } catch (error) {
      const { failed: status } = MessageStatus;
      await database.write(...outgoing.writes({ status }));
      outgoing.tell({ status });
      const message = messageOf(error);
      return { eventId: event.id, status: false, message };
    }
    outgoing.tell();
    return this.finish(event, await this.publish(made.event));
  }

  private async publish(event: Event): Promise<OKEvent> {
    const { connect, relay } = this.parts.circle;
    await inTime(connect.waitForRelayConnection({ relay }), LONGEST_RECONNECT);
    return connect.sendEvent(event, { toRelays: [relay] });
  }

  /** The relay may have shown already that it has the message, whatever it answers. */
  private async finish({ id }: Event, { status, message }: OKEvent): Promise<OKEvent> {
    const { callBacks, messages } = this.parts;
    const { failed, sent } = MessageStatus;
    const finished = await messages.updateMessage(id, (newest) =>
      newest.status === sent ? {} : { status: status ? sent : failed },
    );
    if (finished) callBacks.groupMessageUpdateCallBack(finished, id);
    return { eventId: id, status: finished ? finished.status === sent : status, message };
  }

  /**
   * After all that stands in the group, so that an answer follows its question though the clocks differ. Two messages
   * never carry the same second: relays hand out those of one second in any order.
   */
  private async nextTime(privateGroupId: string): Promise<number> {
    const now = currentUnixTimestampSeconds();
    const latest = now + LARGEST_CLOCK_FAULT;
    const [newest] = await this.parts.circle.database.find(
      MessageDBISAR,
      'WHERE groupId = ? AND createTime < ? ORDER BY createTime DESC LIMIT 1',
      [privateGroupId, latest],
    );
    const known = [newest?.createTime ?? 0, this.lastTimes.get(privateGroupId) ?? 0];
    const time = Math.max(now, ...known.filter((one) => one < latest).map((one) => one + 1));
    this.lastTimes.set(privateGroupId, time);
    return time;
  }
}
