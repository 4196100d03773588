import { EDMessage, generateChatRoomID } from '../../../../nostr/codecs/chats/EDMessage.ts';
import { Nip28 } from '../../../../nostr/codecs/chats/Nip28.ts';
import { Nip51 } from '../../../../nostr/codecs/lists/Nip51.ts';
import { Nip40 } from '../../../../nostr/codecs/Nip40.ts';
import { lastText } from '../../../../nostr/codecs/reading.ts';
import { currentUnixTimestampSeconds } from '../../../../nostr/currentUnixTimestampSeconds.ts';
import { Event } from '../../../../nostr/Event.ts';
import { isValidPubKey } from '../../../../nostr/isValidPubKey.ts';
import type { OKEvent } from '../../../../nostr/OKEvent.ts';
import { CATEGORIZED_BOOKMARKS } from '../../../../nostr/signedKinds.ts';
import { trace } from '../../../../nostr/trace.ts';
import { plainName } from '../../../common/plainName.ts';
import { shortId } from '../../../common/shortId.ts';
import { Strangers } from '../../contacts/Strangers.ts';
import { fromPrivateMessage } from '../../messages/fromPrivateMessage.ts';
import { type MessageDBISAR, MessageStatus } from '../../messages/MessageDBISAR.ts';
import { noticeContent } from '../../messages/noticeContent.ts';
import type { GroupJournal } from '../conversation/GroupJournal.ts';
import { draftNotice, recordNotice } from '../conversation/notices.ts';
import type { GroupDBISAR } from '../GroupDBISAR.ts';
import type { GroupParts } from '../GroupParts.ts';

const NOT_THE_OWNER = 'Not the owner of group';
const groupList = {
  kind: CATEGORIZED_BOOKMARKS,
  name: 'Chat-Groups',
  dated: 'lastGroupsListUpdatedTime',
} as const;

/** What a member does, and the notice of it. */
const notices = { join: 'joined', leave: 'left', remove: 'deletedByAdmin' } as const;
type MemberAction = keyof typeof notices;

/**
 * Groups from before there were keys for groups: each member gets a copy of every message. Such a group is known by its
 * members: with others it is another group.
 */
export class OlderGroups {
  private readonly strangers: Strangers;

  constructor(
    private readonly parts: GroupParts,
    private readonly journal: GroupJournal,
  ) {
    this.strangers = new Strangers(parts.circle, parts.account);
  }

  start(): void {
    for (const { value } of this.parts.records.groups.values()) this.followNames(value);
  }

  /** Returns the group that these people have, or a new one. Returns nothing when the user is not among them. */
  async createPrivateGroup(
    everybody: readonly string[],
    name = '',
    updateTime = currentUnixTimestampSeconds(),
  ): Promise<GroupDBISAR | undefined> {
    const { account, records } = this.parts;
    const members = [...new Set(everybody)];
    if (!members.includes(account.currentPubKey)) return undefined;
    const privateGroupId = generateChatRoomID(members);
    const isKnown = this.isKnown(privateGroupId);
    const first = { name, isNameless: !name, updateTime };
    const changes = { members, hasLeft: false, ...(!isKnown && first) };
    await records.enter(records.syncGroupToDB(privateGroupId, changes));
    const group = records.get(privateGroupId);
    if (group && !isKnown) this.followNames(group);
    return group;
  }

  /** Takes a message to several people. They become a group, which has its name from the newest message. */
  async receive(event: Event): Promise<void> {
    const { account, callBacks, circle, messages, records } = this.parts;
    if (Nip40.expired(event)) return trace('dropped', event, 'its time is over');
    const message = await fromPrivateMessage(event, circle.signer);
    const { members = [], subject = '' } =
      EDMessage.fromInnerEvent(event, account.currentPubKey) ?? {};
    if (!message || !members.includes(account.currentPubKey))
      return trace('dropped', event, 'the user is not among its receivers');
    if (!members.every(isValidPubKey)) return trace('dropped', event, 'it names nobody');
    const { pubkey } = event;
    const { createTime } = message;
    const name = plainName(subject);
    const isNew = !records.checkInMyGroupList(message.groupId);
    if (records.get(message.groupId)?.hasLeft && pubkey !== account.currentPubKey)
      return trace('dropped', event, 'the user has left the group');
    if (isNew || pubkey === account.currentPubKey) await this.strangers.wrote(pubkey, members);
    if (isNew) await this.createPrivateGroup(members, name, createTime);
    const group = records.get(message.groupId);
    // Messages may come in any order.
    if (group && name && name !== group.name && createTime > group.updateTime)
      this.rename(group, name, pubkey, createTime);
    if (await messages.addMessage(message)) callBacks.groupMessageCallBack(message);
  }

  /** Takes the notice that a member has joined or left, or that the owner has ended the group. */
  async receiveNotice(event: Event): Promise<void> {
    const { callBacks, messages, records } = this.parts;
    const { channelId } = Nip28.getChannelMessage(event);
    const group = records.checkInMyGroupList(channelId) && records.get(channelId);
    const type = lastText(event.tags, 'type');
    if (!group || group.isMLSGroup || !isMemberAction(type))
      return trace('dropped', event, 'it tells nothing of a group of the user');
    const mayTell = type === 'remove' ? [group.owner] : group.members;
    if (!mayTell.includes(event.pubkey))
      return trace('dropped', event, 'its sender has no say in the group');
    const message = { ...noticeOf(event, group, type), status: MessageStatus.sent };
    if (await messages.addMessage(message)) callBacks.groupMessageCallBack(message);
  }

  /** Renames the group on this device. The others see the name with the user's next message. */
  rename(
    { privateGroupId }: GroupDBISAR,
    name: string,
    by: string,
    updateTime = currentUnixTimestampSeconds(),
  ): void {
    this.parts.records.syncGroupToDB(privateGroupId, { name, isNameless: false, updateTime });
    const told = { kind: 'renamed', people: [by], groupName: name } as const;
    this.journal.addNotice(privateGroupId, told, updateTime);
  }

  /** Calls a group without a name by the others in it. Their names may still be on their way. */
  private followNames({ privateGroupId, members, isNameless }: GroupDBISAR): void {
    if (!isNameless) return;
    const { account, records } = this.parts;
    const others = members.filter((member) => member !== account.currentPubKey);
    const people = others.map((member) => account.getUserNotifier(member));
    const show = () => {
      const names = people.map(({ value }) => value.nickName || value.name);
      const name = plainName(names.join(', ')) || shortId(privateGroupId);
      const group = records.get(privateGroupId);
      if (group?.isNameless && group.name !== name) records.syncGroupToDB(privateGroupId, { name });
    };
    for (const person of people) person.subscribe(show);
    show();
  }

  async joinGroup(group: GroupDBISAR, content: string): Promise<OKEvent> {
    const { records } = this.parts;
    await records.enter(records.syncGroupToDB(group.privateGroupId, { hasLeft: false }));
    return this.listChanged(group, content, 'join');
  }

  async leaveGroup(group: GroupDBISAR, content: string): Promise<OKEvent> {
    const { records } = this.parts;
    records.syncGroupToDB(group.privateGroupId, { hasLeft: true });
    await records.leave(group.privateGroupId);
    return this.listChanged(group, content, 'leave');
  }

  /** Ends the group as its owner, who sends all others away first. */
  async deleteAndLeave(group: GroupDBISAR, content: string): Promise<OKEvent> {
    const removed = await this.removeGroupMembers(group, content, group.members);
    if (!removed.status) return removed;
    const left = await this.leaveGroup(group, content);
    if (left.status) await this.parts.records.delete(group.privateGroupId);
    return left;
  }

  /** Removes people from the group. Only its owner can do so. */
  async removeGroupMembers(
    group: GroupDBISAR,
    content: string,
    removed: readonly string[],
  ): Promise<OKEvent> {
    const { account, circle, records } = this.parts;
    const { privateGroupId, relay, name, about, picture } = group;
    const answer = (status: boolean, message: string) => ({
      eventId: privateGroupId,
      status,
      message,
    });
    if (group.owner !== account.currentPubKey) return answer(false, NOT_THE_OWNER);
    if (!group.members.length) return answer(true, 'success');
    const told = await this.sendGroupMessage(group, content, 'remove');
    if (!told.status) return told;
    const members = group.members.filter((member) => !removed.includes(member));
    const pinned = [...group.pinned];
    const description = { channelId: privateGroupId, relay, name, about, picture, pinned, members };
    const event = await Nip28.setChannelMetaData(description, circle.signer);
    const result = await this.parts.account.delivery.deliverToAll(event, group.members);
    if (result.status) records.syncGroupToDB(privateGroupId, { members });
    return result;
  }

  /** `content` is for apps that show it as it is. */
  private async sendGroupMessage(
    group: GroupDBISAR,
    content: string,
    type: MemberAction,
  ): Promise<OKEvent> {
    const { callBacks, circle, messages } = this.parts;
    const event = await Event.from(draftNotice(group, content, type), circle.signer);
    // When the user has left, there is no chat that could show the notice.
    if (type !== 'leave') {
      const message = noticeOf(event, group, type);
      messages.saveMessageToDB(message);
      callBacks.groupMessageCallBack(message);
    }
    const result = await this.parts.account.delivery.deliverToAll(event, group.members);
    const status = result.status ? MessageStatus.sent : MessageStatus.failed;
    await messages.updateMessage(event.id, { status });
    return result;
  }

  /** Publishes the list for the user's other devices, which alone can read it. It keeps groups that only they have. */
  private syncMyGroupListToRelay(left?: string): Promise<OKEvent> {
    const { account, circle, records } = this.parts;
    return account.lists.publish(groupList, async (createdAt, newest) => {
      const known = newest ? (await Nip51.getLists(newest, circle.signer)).bookmarks : [];
      const privateIds = [...new Set([...known, ...records.myGroups.keys()])];
      const list = { publicIds: [], privateIds: privateIds.filter((id) => id !== left), createdAt };
      return Nip51.createCategorizedBookmarks(list, circle.signer);
    });
  }

  /** Publishes the list meanwhile: the change counts whatever relays answer. */
  private listChanged(group: GroupDBISAR, content: string, type: MemberAction): OKEvent {
    const publishing = this.publishList(group, content, type);
    this.parts.circle.work.start('Publishing the list of groups', publishing);
    return { eventId: group.privateGroupId, status: true, message: '' };
  }

  private async publishList(
    group: GroupDBISAR,
    content: string,
    type: MemberAction,
  ): Promise<void> {
    const left = type === 'leave' ? group.privateGroupId : undefined;
    const result = await this.syncMyGroupListToRelay(left);
    const { strangers } = this.parts.account.me;
    // Strangers would learn where the user is: a copy goes to relays that they name.
    const areStrangers = group.members.some((member) => strangers.includes(member));
    if (result.status && !areStrangers) await this.sendGroupMessage(group, content, type);
  }

  /** Whether the group's members are known. */
  private isKnown(privateGroupId: string): boolean {
    return Boolean(this.parts.records.get(privateGroupId)?.members.length);
  }
}

function isMemberAction(type: string): type is MemberAction {
  return Object.hasOwn(notices, type);
}

function noticeOf(event: Event, group: GroupDBISAR, type: MemberAction): MessageDBISAR {
  const content = noticeContent.write({ kind: notices[type], people: [event.pubkey] });
  return recordNotice(event, group, content, type);
}
