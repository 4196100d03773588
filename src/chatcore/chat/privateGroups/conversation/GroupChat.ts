import type { Alongside } from '../../../../mls/MlsEngine.ts';
import { Nip17 } from '../../../../nostr/codecs/chats/Nip17.ts';
import { Nip29 } from '../../../../nostr/codecs/chats/Nip29.ts';
import { DELETION, Nip9 } from '../../../../nostr/codecs/notes/Nip9.ts';
import { Event } from '../../../../nostr/Event.ts';
import type { OKEvent } from '../../../../nostr/OKEvent.ts';
import { Failure } from '../../../../platform/Failure.ts';
import { inTime } from '../../../../platform/threads/inTime.ts';
import { lateChange } from '../../../common/network/lateChange.ts';
import { Strangers } from '../../contacts/Strangers.ts';
import { ChatType, type MessageDBISAR, MessageStatus } from '../../messages/MessageDBISAR.ts';
import { getContent, getSubContent } from '../../messages/messageContent.ts';
import { type Outgoing, storeOutgoing } from '../../messages/OutgoingRecord.ts';
import {
  type HeldMessage,
  type OutgoingMessage,
  recordHeld,
  recordOutgoing,
  type SendOptions,
} from '../../messages/outgoingMessage.ts';
import { UnsentMessages, type Way } from '../../messages/UnsentMessages.ts';
import { WritingTimes } from '../../messages/WritingTimes.ts';
import { type GroupDBISAR, newGroup } from '../GroupDBISAR.ts';
import type { GroupParts } from '../GroupParts.ts';
import type { GroupOutbox } from '../membership/GroupOutbox.ts';
import { InviteSendFailureException } from '../membership/MLSPrivateGroups.ts';
import { Deletions } from './Deletions.ts';
import type { GroupInbox } from './GroupInbox.ts';
import type { GroupJournal } from './GroupJournal.ts';

/** In milliseconds. What is sent to a group waits this long for a connection that was lost for a moment. */
const LONGEST_RECONNECT = 10_000;

export interface GroupMessage extends OutgoingMessage {
  privateGroupId: string;
}

/** What the user writes to groups. */
export class GroupChat {
  readonly unsent: UnsentMessages;
  readonly deletions: Deletions;
  private readonly strangers: Strangers;
  private readonly times: WritingTimes;

  constructor(
    private readonly parts: GroupParts,
    journal: GroupJournal,
    inbox: GroupInbox,
    private readonly outbox: GroupOutbox,
  ) {
    const { account, callBacks, circle, messages } = parts;
    this.strangers = new Strangers(circle, account);
    this.times = new WritingTimes(messages);
    this.deletions = new Deletions(parts, journal, inbox, outbox);
    const way: Way = {
      chatType: ChatType.privateGroup,
      isOpen: (message) => inbox.hasCaughtUp(this.groupOf(message)),
      readersOf: (message) => this.groupOf(message).members,
      prepare: ({ groupId }) => outbox.sendChanges(groupId),
      deliver: (outgoing) => this.deliverAndWake(outgoing),
    };
    this.unsent = new UnsentMessages(circle, messages, way, {
      added: (message) => callBacks.groupMessageCallBack(message),
      changed: (message, replacedId) => callBacks.groupMessageUpdateCallBack(message, replacedId),
    });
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
    const createdAt = message.createdAt ?? (await this.nextTime(privateGroupId));
    if (group.isMLSGroup && !encryptedFile) {
      const { groupId } = group;
      const reply = { ...draft, groupId, createAt: createdAt };
      return Nip29.encodeGroupMessageReply(reply, circle.signer);
    }
    const members = [...group.members];
    const subject = group.isNameless ? undefined : group.name;
    const inner = { ...draft, members, subject, encryptedFile, createdAt };
    return Nip17.encodeInnerEvent(inner, circle.signer);
  }

  /** `event` is the one that `getSendPrivateGroupMessageEvent` has made of the message. */
  sendPrivateGroupMessage(
    message: GroupMessage,
    event: Event,
    options?: SendOptions,
  ): Promise<OKEvent> {
    const place = { groupId: message.privateGroupId, chatType: ChatType.privateGroup };
    return this.unsent.send(recordOutgoing(message, event, place), options);
  }

  /** Stores a message whose file is still on its way: see `UnsentMessages.hold`. */
  holdMessage(groupId: string, message: HeldMessage, options?: SendOptions): Promise<void> {
    const place = {
      groupId,
      chatType: ChatType.privateGroup,
      sender: this.parts.account.currentPubKey,
    };
    return this.unsent.hold(recordHeld(message, place), options);
  }

  /** Fails when the event cannot be encrypted. Otherwise the relay's answer counts. */
  async sendMessageToMLSGroup(
    { mlsGroupId }: GroupDBISAR,
    event: Event,
    { expiration, isForNow }: { expiration?: string; isForNow?: boolean } = {},
  ): Promise<OKEvent> {
    const { engine } = this.parts.circle;
    if (!mlsGroupId) return { eventId: '', status: false, message: 'invalid mls group' };
    const made = await engine.createMessageForGroup(mlsGroupId, event, expiration);
    return this.publish(made.event, isForNow);
  }

  /**
   * Deletes messages here, and with `alsoForOthers` for all members. If the relay refuses that, the messages stay here, too.
   * If it does not answer, they are gone here, and this fails with `lateChange`: they go later for the others. Messages that
   * have never left this device need no word to the others.
   */
  async deleteMLSGroupMessages(
    messageIds: readonly string[],
    { privateGroupId }: GroupDBISAR,
    alsoForOthers: boolean,
  ): Promise<OKEvent> {
    const { circle, messages } = this.parts;
    const known = alsoForOthers ? await this.findSent(messageIds) : [];
    let answer: OKEvent | undefined = { eventId: '', status: true, message: '' };
    if (known.length) {
      const createdAt = await this.nextTime(privateGroupId);
      const draft = { kind: DELETION, tags: Nip9.toTags(known), createdAt };
      const deletion = await Event.from(draft, circle.signer);
      answer = await this.deletions.tell(privateGroupId, deletion);
    }
    if (answer && !answer.status) return answer;
    await messages.deleteMessagesFromDB(messageIds);
    if (!answer) throw lateChange();
    return answer;
  }

  /** Returns which of these messages have left the device. Without an answer, some may still have got to the others. */
  private async findSent(messageIds: readonly string[]): Promise<string[]> {
    const messages = await this.parts.messages.loadMessageDBFromDBWithMsgIds(messageIds);
    const sent = messages.filter(
      ({ status, groupEventId }) => status === MessageStatus.sent || groupEventId,
    );
    return sent.map(({ messageId }) => messageId);
  }

  /** Wakes people only once the relay has the message, so that they find it there. */
  private async deliverAndWake(outgoing: Outgoing): Promise<Omit<OKEvent, 'eventId'>> {
    const answer = await this.deliver(outgoing);
    if (!answer.status) return answer;
    const group = this.groupOf(outgoing.record);
    this.parts.notifications.wake(group.members);
    this.parts.newPhones.lookFor(group);
    this.sendSignedKeyPackage(group);
    return answer;
  }

  /** In chats from earlier versions the other one has none, and could not look for the user's next phone. */
  private sendSignedKeyPackage(group: GroupDBISAR): void {
    const { hasSentKeyPackage, isDirectMessage, members, owesKeyPackage, privateGroupId } = group;
    const isOfTwo = isDirectMessage && members.length === 2;
    if (!isOfTwo || hasSentKeyPackage || owesKeyPackage) return;
    this.parts.records.syncGroupToDB(privateGroupId, { owesKeyPackage: true });
    this.outbox.sendSoon(privateGroupId);
  }

  /**
   * Tries once more to invite the other one of two, and returns whether the relay has the invitation now. Fails if it refuses
   * that again: nobody would read the message.
   */
  private async inviteAgain(privateGroupId: string, mlsGroupId: Uint8Array): Promise<boolean> {
    const [refused] = await this.outbox.sendChanges(privateGroupId);
    if (refused) throw new InviteSendFailureException(refused.message);
    const { welcomes } = await this.parts.circle.engine.getUnsent(mlsGroupId);
    return !welcomes.length;
  }

  /** The message is stored together with the key that it uses up. */
  private async deliver(outgoing: Outgoing): Promise<Omit<OKEvent, 'eventId'>> {
    const { connect, database, engine, relay } = this.parts.circle;
    const event = Event.fromJson(JSON.parse(outgoing.record.plaintEvent));
    const { isNotInvited, members, mlsGroupId, privateGroupId } = this.groupOf(outgoing.record);
    if (!mlsGroupId) {
      await this.strangers.answered(members);
      await storeOutgoing(outgoing, database);
      return this.parts.account.delivery.deliverToAll(event, members);
    }
    if (isNotInvited && !(await this.inviteAgain(privateGroupId, mlsGroupId))) {
      await storeOutgoing(outgoing, database);
      return { status: false, message: 'The invitation has no answer', isUnanswered: true };
    }
    const save: Alongside<{ event: Event }> = async ({ event: { id } }) =>
      database.alongside(...(await outgoing.writes({ groupEventId: id })));
    const made = await engine.createMessageForGroup(mlsGroupId, event, undefined, save);
    outgoing.tell();
    return connect.sendEvent(made.event, { toRelays: [relay], isForNow: true });
  }

  private groupOf({ groupId }: MessageDBISAR): GroupDBISAR {
    return this.parts.records.get(groupId) ?? newGroup({ privateGroupId: groupId });
  }

  private async publish(event: Event, isForNow?: boolean): Promise<OKEvent> {
    const { connect, relay } = this.parts.circle;
    await inTime(connect.waitForRelayConnection({ relay }), LONGEST_RECONNECT);
    return connect.sendEvent(event, { toRelays: [relay], isForNow });
  }

  /** Returns the time for the user's next message there: see `WritingTimes`. */
  nextTime(groupId: string): Promise<number> {
    return this.times.next({ groupId });
  }
}
