import type { GroupAnswer, ProcessAnswer } from '../../../../mls/MlsEngine.ts';
import {
  GOODBYE,
  KEY_PACKAGE,
  MEMBERS_KEY_PACKAGES,
} from '../../../../nostr/codecs/chats/Nip104.ts';
import { DELETION } from '../../../../nostr/codecs/notes/Nip9.ts';
import { currentUnixTimestampSeconds } from '../../../../nostr/currentUnixTimestampSeconds.ts';
import type { Event } from '../../../../nostr/Event.ts';
import { trace } from '../../../../nostr/trace.ts';
import type { Write } from '../../../../platform/SqlStore.ts';
import { put, remove, update } from '../../../common/database/recordType.ts';
import { MessageDBISAR, MessageStatus } from '../../messages/MessageDBISAR.ts';
import { deletionOf } from '../../messages/Messages.ts';
import { MessageType } from '../../messages/MessageType.ts';
import type { Notice } from '../../messages/noticeContent.ts';
import { adminsOf, fromGroupAnswer, GroupDBISAR } from '../GroupDBISAR.ts';
import type { GroupParts, HandledEvents } from '../GroupParts.ts';
import { fromGroupMessage } from './fromGroupMessage.ts';
import { notice } from './notices.ts';

/**
 * What events of one group have changed. It is written in one transaction with the keys that the events used up, since they
 * cannot be read a second time. Afterwards the app is told.
 */
export class GroupNews {
  private hasLeft = false;
  /** The member with whom the group has ended: its last admin has left, or one of two. */
  private endedBy: string | undefined;
  private readonly added = new Map<string, MessageDBISAR>();
  private readonly deleted: MessageDBISAR[] = [];
  private arrived: MessageDBISAR[] = [];
  private changes: Partial<GroupDBISAR> = {};
  private readonly keyPackages: Event[] = [];
  private readonly others: Event[] = [];
  private handled: HandledEvents[] = [];

  constructor(
    private readonly parts: GroupParts,
    private readonly privateGroupId: string,
    /** The events have just been sent, and were not missed. */
    private readonly isLive: boolean,
  ) {}

  /** Whether the chat is to be deleted, with its messages. */
  get isOver(): boolean {
    return this.hasLeft || this.endedBy !== undefined;
  }

  async writesFor(answers: ProcessAnswer[]): Promise<Write[]> {
    const known = await this.loadNamed(answers);
    for (const answer of answers) {
      if (answer.message) await this.read(answer.message, known);
      if (answer.group) await this.change(answer, answer.group);
      // Any member's program can make up such an event, and the group would be gone with all that was written there.
      this.hasLeft ||= answer.has_left === true && this.group.isLeaving;
    }
    this.noteUnreadable(answers);
    await this.findOwn(answers);
    await this.handleOthers();
    await this.keepKeyPackages();
    return this.parts.circle.database.alongside(...this.writes());
  }

  /** Is called before the group is deleted, while its name is still known. */
  tellEnd(): void {
    const { account, callBacks } = this.parts;
    const { endedBy } = this;
    if (endedBy && endedBy !== account.currentPubKey && !this.hasLeft)
      callBacks.groupEndedCallBack(this.group, endedBy);
  }

  tell(): void {
    const { callBacks, messages, records } = this.parts;
    const { privateGroupId } = this;
    if (Object.keys(this.changes).length) records.syncGroupToDB(privateGroupId, this.changes);
    const tellUpdate = (message: MessageDBISAR) =>
      callBacks.groupMessageUpdateCallBack(message, message.messageId);
    if (this.deleted.length) messages.tellDeletion(this.deleted);
    for (const message of this.added.values()) callBacks.groupMessageCallBack(message);
    for (const message of this.arrived) tellUpdate(message);
    for (const { tell } of this.handled) tell();
  }

  private get group(): GroupDBISAR {
    const { value } = this.parts.records.getPrivateGroupNotifier(this.privateGroupId);
    return { ...value, ...this.changes };
  }

  /** Loads the messages that may be there already, and those that are to be deleted. */
  private async loadNamed(answers: ProcessAnswer[]): Promise<Map<string, MessageDBISAR>> {
    const ids = answers.flatMap(({ message }) =>
      message ? [message.id, ...deletedBy(message)] : [],
    );
    if (!ids.length) return new Map();
    const messages = await this.parts.messages.loadMessageDBFromDBWithMsgIds(ids);
    return new Map(messages.map((message) => [message.messageId, message]));
  }

  private async read(event: Event, known: Map<string, MessageDBISAR>): Promise<void> {
    const { account, circle } = this.parts;
    // A blocked person has answered, too, though the user does not hear them.
    if (event.pubkey !== account.currentPubKey) this.hear(event);
    // A key package comes only once, and the user may forgive its sender.
    if ([KEY_PACKAGE, MEMBERS_KEY_PACKAGES].includes(event.kind)) this.keyPackages.push(event);
    if (account.blockList.inBlockList(event.pubkey))
      return trace('dropped', event, 'its sender is blocked');
    trace('received', event, 'in a group');
    this.delete(event, known);
    this.others.push(event);
    // The other one has chosen the id of a call's line. It may be this message's, which has to come all the same.
    if (known.has(event.id) && known.get(event.id)?.type !== MessageType.call) return;
    const message =
      event.kind === GOODBYE
        ? this.noticeOfGoodbye(event)
        : await fromGroupMessage(event, this.privateGroupId, circle.signer);
    if (message && this.parts.messages.hasRoomFor(message)) this.added.set(event.id, message);
  }

  /** Returns nothing for members who can leave the group: of them it tells when they are out. */
  private noticeOfGoodbye({ createdAt, pubkey }: Event): MessageDBISAR | undefined {
    const { group } = this;
    if (!group.isDirectMessage && !adminsOf(group).includes(pubkey)) return undefined;
    const told = { kind: 'saidGoodbye', people: [pubkey] } as const;
    const line = notice(group, told, this.parts.account.currentPubKey, createdAt);
    return { ...line, status: MessageStatus.sent };
  }

  /** Notes that the other one of two people is there, and on which of their phones. */
  private hear({ content, createdAt, kind, sig }: Event): void {
    const { heardTime, isDirectMessage } = this.group;
    if (!isDirectMessage) return;
    const now = Date.now();
    const time = this.isLive ? now : Math.min(createdAt * 1000, now);
    this.changes = {
      ...this.changes,
      isUnanswered: false,
      heardTime: Math.max(heardTime, time),
      ...(kind === KEY_PACKAGE && sig && { otherPhone: content }),
    };
  }

  private async handleOthers(): Promise<void> {
    const { others, parts, privateGroupId } = this;
    const handling = parts.handlers.flatMap((handler) => {
      const events = others.filter(({ kind }) => handler.kinds.includes(kind));
      return events.length ? [handler.read(events, privateGroupId)] : [];
    });
    this.handled = await Promise.all(handling);
  }

  private async keepKeyPackages(): Promise<void> {
    if (!this.keyPackages.length) return;
    const { groupKeyPackages } = this.parts;
    this.handled.push(await groupKeyPackages.read(this.keyPackages, this.group));
  }

  /**
   * People can delete what they have written. Admins can delete everything, and so can both in a chat of two. Only members
   * who are admins now count: events that somebody sent before they were removed may come later, with any date.
   */
  private delete(deletion: Event, known: Map<string, MessageDBISAR>): void {
    const { group } = this;
    const mayDeleteAll = group.isDirectMessage || adminsOf(group).includes(deletion.pubkey);
    for (const id of deletedBy(deletion)) {
      const message = this.added.get(id) ?? known.get(id);
      if (message?.groupId !== this.privateGroupId) continue;
      // Notices cannot be deleted: an admin could bring somebody in unnoticed.
      if (message.type === MessageType.system) continue;
      if (!mayDeleteAll && message.sender !== deletion.pubkey) continue;
      if (!this.added.delete(id)) this.deleted.push(message);
    }
  }

  private async change(answer: ProcessAnswer, after: GroupAnswer): Promise<void> {
    const { added_members: added = [], removed_members: removed = [] } = answer;
    const { leaving_members: leaving = [], left_members: left = [] } = answer;
    const { invited_by, renamed_by, undone_changes } = answer;
    const { account, messages } = this.parts;
    await this.takeBack(undone_changes);
    const me = account.currentPubKey;
    const wasOfTwo = this.group.isDirectMessage;
    const admins = adminsOf(this.group);
    const { members, name, about, adminPubkeys, groupId, epoch } = fromGroupAnswer(after);
    const isDirectMessage = wasOfTwo && members.length < 3;
    const isUnanswered = isDirectMessage && this.group.isUnanswered;
    const asked = [answer.ask_again_since, this.group.askAgainSince].flatMap(
      (since) => since || [],
    );
    const askAgainSince = asked.length ? Math.min(...asked) : 0;
    const values = { members, name, about, adminPubkeys, groupId, epoch, askAgainSince };
    this.changes = { ...this.changes, ...values, isDirectMessage, isUnanswered };

    const add = (told: Notice) => {
      const line = {
        ...messages.withRoomFor(notice(this.group, told, me, answer.created_at)),
        status: MessageStatus.sent,
        groupEventId: answer.event_id,
      };
      this.added.set(line.messageId, line);
    };
    const staying = members.filter((member) => !leaving.includes(member));
    const hasAdmin = staying.some((member) => adminPubkeys.includes(member));
    if (renamed_by) add({ kind: 'renamed', people: [renamed_by], groupName: name });
    const invitation = isDirectMessage ? 'invitedToChat' : 'invitedToGroup';
    if (invited_by) add({ kind: invitation, people: [invited_by] });
    const newcomers = added.filter((member) => member !== me);
    if (newcomers.length) add({ kind: 'joined', people: newcomers });
    // What was sent before is passed on by an admin. In a chat of two, the other one may have sent it just now.
    if (newcomers.length && (wasOfTwo || adminPubkeys.includes(me)))
      this.changes = { ...this.changes, owesKeyPackage: true };
    // This is set with each change, since a later one may replace the one that ended the group.
    const gone = [...removed, ...leaving];
    const isOver = !removed.includes(me) && (wasOfTwo || !hasAdmin);
    this.endedBy = isOver ? (gone.find((one) => admins.includes(one)) ?? gone[0]) : undefined;
    if (removed.includes(me)) add({ kind: 'removed' });
    if (removed.includes(me) || this.endedBy) return;
    const others = removed.filter((member) => !left.includes(member));
    if (left.length) add({ kind: 'left', people: left });
    if (others.length) add({ kind: 'gone', people: others });
  }

  /** Notes that something could not be read, or that what comes now can be read again. */
  private noteUnreadable(answers: ProcessAnswer[]): void {
    const newest = (isWanted: (answer: ProcessAnswer) => unknown) =>
      Math.max(0, ...answers.filter(isWanted).map(({ created_at }) => created_at));
    const unreadable = newest(({ missed_since }) => missed_since);
    const readable = newest(({ group, message }) => group ?? message);
    const { unreadableSince } = this.group;
    if (unreadable > readable && !unreadableSince)
      this.changes = { ...this.changes, unreadableSince: currentUnixTimestampSeconds() };
    if (readable > unreadable && unreadableSince)
      this.changes = { ...this.changes, unreadableSince: 0, isLeftBehind: false };
  }

  /** Deletes the notices of changes that do not count. */
  private async takeBack(changes: string[] = []): Promise<void> {
    if (!changes.length) return;
    for (const [id, { groupEventId = '' }] of this.added)
      if (changes.includes(groupEventId)) this.added.delete(id);
    this.deleted.push(...(await this.findCarriedBy(changes)));
  }

  /** Marks the user's own messages as sent that have come back: the relay has them, whatever it has answered. */
  private async findOwn(answers: ProcessAnswer[]): Promise<void> {
    const { sent } = MessageStatus;
    const ids = answers.flatMap(({ is_own, event_id }) => (is_own ? [event_id] : []));
    if (!ids.length) return;
    const unsent = (await this.findCarriedBy(ids)).filter(({ status }) => status !== sent);
    this.arrived = unsent.map((message) => ({ ...message, status: sent }));
  }

  private findCarriedBy(eventIds: string[]): Promise<MessageDBISAR[]> {
    const clauses = 'WHERE groupEventId IN (SELECT value FROM json_each(?))';
    return this.parts.circle.database.find(MessageDBISAR, clauses, [JSON.stringify(eventIds)]);
  }

  private writes(): Write[] {
    const { added, arrived, changes, deleted, privateGroupId } = this;
    if (this.isOver) return deletionOfGroup(privateGroupId, this.parts);
    const writes: Write[] = [];
    const idsOf = (messages: MessageDBISAR[]) => messages.map(({ messageId }) => messageId);
    if (deleted.length) writes.push(deletionOf(idsOf(deleted)));
    if (added.size) writes.push(put(MessageDBISAR, ...added.values()));
    for (const { messageId, status } of arrived)
      writes.push(update(MessageDBISAR, { status }, 'WHERE messageId = ?', [messageId]));
    if (Object.keys(changes).length)
      writes.push(update(GroupDBISAR, changes, 'WHERE privateGroupId = ?', [privateGroupId]));
    return [...writes, ...this.handled.flatMap((events) => events.writes)];
  }
}

/** Returns the writes that delete a group and its messages. What the engine knows of it stays. */
export function deletionOfGroup(privateGroupId: string, { records }: GroupParts): Write[] {
  return [
    remove(MessageDBISAR, 'WHERE groupId = ?', [privateGroupId]),
    ...records.writesForForgetting(privateGroupId),
  ];
}

function deletedBy({ kind, tags }: Event): string[] {
  return kind === DELETION ? tags.flatMap(([name, id = '']) => (name === 'e' ? [id] : [])) : [];
}
