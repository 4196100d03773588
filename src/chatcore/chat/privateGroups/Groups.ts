import { GOODBYE } from '../../../nostr/codecs/chats/Nip104.ts';
import { Event } from '../../../nostr/Event.ts';
import type { OKEvent } from '../../../nostr/OKEvent.ts';
import { trace } from '../../../nostr/trace.ts';
import { Failure } from '../../../platform/Failure.ts';
import { inTime } from '../../../platform/threads/inTime.ts';
import { ValueNotifier } from '../../../platform/ValueNotifier.ts';
import type { Account } from '../../account/Account.ts';
import type { NotificationHelper } from '../../account/NotificationHelper.ts';
import type { UserDBISAR } from '../../account/UserDBISAR.ts';
import type { OpenCircle } from '../../circle/OpenCircle.ts';
import { LONGEST_CHANGE } from '../../common/network/lateChange.ts';
import { plainName } from '../../common/plainName.ts';
import type { PrivateEvent } from '../contacts/Contacts.ts';
import type { Messages } from '../messages/Messages.ts';
import { GroupChat } from './conversation/GroupChat.ts';
import { GroupInbox } from './conversation/GroupInbox.ts';
import { GroupJournal } from './conversation/GroupJournal.ts';
import { adminsFirst, adminsOf, type GroupDBISAR } from './GroupDBISAR.ts';
import type { GroupEventHandler, GroupParts, GroupsCallBacks } from './GroupParts.ts';
import { GroupRecords } from './GroupRecords.ts';
import { GroupRole, mayChangeGroup } from './GroupRole.ts';
import { GroupKeyPackages } from './keyPackages/GroupKeyPackages.ts';
import { InviteLinks } from './keyPackages/InviteLinks.ts';
import { KeyPackageManager } from './keyPackages/KeyPackageManager.ts';
import { type KeyPackageSelection, MemberKeyPackages } from './keyPackages/MemberKeyPackages.ts';
import { NewPhones } from './keyPackages/NewPhones.ts';
import { ChatsOfTwo } from './membership/ChatsOfTwo.ts';
import { GroupInvitations } from './membership/GroupInvitations.ts';
import { GroupOutbox } from './membership/GroupOutbox.ts';
import { MLSPrivateGroups, type NewGroup } from './membership/MLSPrivateGroups.ts';
import { OlderGroups } from './membership/OlderGroups.ts';

/** Encrypted groups, which chats between two people are, too. Each is known by its `privateGroupId`. */
export class Groups {
  readonly chat: GroupChat;
  readonly keyPackages: KeyPackageManager;
  readonly inviteLinks: InviteLinks;
  readonly chatsOfTwo: ChatsOfTwo;
  /** For services whose events come inside groups. They add their handler before the first event arrives. */
  readonly handlers: GroupEventHandler[] = [];
  /**
   * People whose invitation waits. Nothing is loaded from addresses that they give: they would learn where the user is,
   * and when.
   */
  readonly strangers = new ValueNotifier<ReadonlySet<string>>(new Set());
  private readonly parts: GroupParts;
  private readonly journal: GroupJournal;
  private readonly older: OlderGroups;
  private readonly inbox: GroupInbox;
  private readonly invitations: GroupInvitations;
  private readonly mlsGroups: MLSPrivateGroups;
  private peopleChanged: (() => void) | undefined;

  constructor(
    circle: OpenCircle,
    account: Account,
    messages: Messages,
    notifications: NotificationHelper,
    callBacks: GroupsCallBacks,
    /** Asks the relay again for invitations that had no room. */
    askForInvitations: () => void,
  ) {
    this.keyPackages = new KeyPackageManager(circle);
    this.inviteLinks = new InviteLinks(circle, this.keyPackages);
    const records = new GroupRecords(circle, account, () => this.peopleChanged?.());
    this.parts = {
      circle,
      account,
      messages,
      notifications,
      records,
      keyPackages: this.keyPackages,
      memberKeyPackages: new MemberKeyPackages(circle, account, this.keyPackages, records),
      groupKeyPackages: new GroupKeyPackages(circle, this.keyPackages),
      newPhones: new NewPhones(circle, this.keyPackages, records),
      callBacks,
      handlers: this.handlers,
    };
    this.chatsOfTwo = new ChatsOfTwo(this.parts);
    this.journal = new GroupJournal(this.parts);
    this.older = new OlderGroups(this.parts, this.journal);
    const { journal } = this;
    const outbox = new GroupOutbox(this.parts, journal, (group) => this.hasCaughtUp(group));
    this.inbox = new GroupInbox(this.parts, journal, outbox, () => {
      this.mlsGroups.leaveLate();
      this.chat.unsent.sendSoon();
      this.chat.deletions.tellLate();
      callBacks.groupsCaughtUpCallBack();
    });
    this.chat = new GroupChat(this.parts, journal, this.inbox, outbox);
    this.invitations = new GroupInvitations(this.parts, journal, this.inbox, askForInvitations);
    this.mlsGroups = new MLSPrivateGroups(this.parts, journal, outbox);
    account.whenMineChanges(['groupsList'], () => {
      this.inbox.updateMLSGroupSubscription();
      this.peopleChanged?.();
      callBacks.myGroupsUpdatedCallBack();
    });
  }

  async init(): Promise<void> {
    const { account, records } = this.parts;
    await records.load();
    this.older.start();
    this.inbox.start();
    const findStrangers = () => {
      this.strangers.value = records.findStrangers();
    };
    findStrangers();
    const isStranger = (person: string) => Number(this.strangers.value.has(person));
    const people = () => [
      // Their name may come later than the invitation.
      ...records.findInviters(),
      // Strangers may name hundreds of people, and relays tell of the last ones only.
      ...records.peopleInMyGroups().sort((one, other) => isStranger(other) - isStranger(one)),
      // The user's own profile has to be up to date: otherwise a change made here undoes what another device has changed.
      account.currentPubKey,
    ];
    const renewProfiles = account.profile.follow(people);
    this.peopleChanged = () => {
      findStrangers();
      renewProfiles();
    };
    account.whenMineChanges(['strangers'], this.peopleChanged);
  }

  /** All known groups, also those that the user has not joined. */
  get groups(): ReadonlyMap<string, ValueNotifier<GroupDBISAR>> {
    return this.parts.records.groups;
  }

  get lastChanged(): ValueNotifier<GroupDBISAR | undefined> {
    return this.parts.records.lastChanged;
  }

  /** In the order of the user's list. */
  get myGroups(): ReadonlyMap<string, ValueNotifier<GroupDBISAR>> {
    return this.parts.records.myGroups;
  }

  /** Whether what comes now has just been sent, and was not missed. */
  hasCaughtUp(group: GroupDBISAR): boolean {
    return this.inbox.hasCaughtUp(group);
  }

  /** Whether people have to wait for what they have missed. */
  get isLate(): ValueNotifier<boolean> {
    return this.inbox.isLate;
  }

  checkInMyGroupList(privateGroupId: string): boolean {
    return this.parts.records.checkInMyGroupList(privateGroupId);
  }

  /** Shows a placeholder until the group is known. */
  getPrivateGroupNotifier(privateGroupId: string): ValueNotifier<GroupDBISAR> {
    return this.parts.records.getPrivateGroupNotifier(privateGroupId);
  }

  /** Returns the user's role in the group. */
  roleIn(group: GroupDBISAR): GroupRole {
    const me = this.parts.account.currentPubKey;
    const isIn = group.members.includes(me) && this.checkInMyGroupList(group.privateGroupId);
    if (!isIn) return GroupRole.outsider;
    const admins = adminsOf(group);
    if (!admins.includes(me)) return GroupRole.member;
    return admins.length > 1 ? GroupRole.admin : GroupRole.lastAdmin;
  }

  /** Returns all members, the admins first. */
  async getAllGroupMembers(privateGroupId: string): Promise<UserDBISAR[]> {
    const group = this.parts.records.get(privateGroupId);
    if (!group) return [];
    const users = await this.parts.account.getUserInfos(adminsFirst(group));
    return [...users.values()];
  }

  /**
   * Returns nothing when somebody has no key package, since they cannot be invited. The returned group has only the members
   * whose invitation the relay has taken.
   */
  async createMLSGroup(
    group: NewGroup,
    select: KeyPackageSelection,
  ): Promise<GroupDBISAR | undefined> {
    const made = await this.track(this.mlsGroups.createMLSGroup(group, select));
    this.invitations.joinMutual();
    return made;
  }

  /** Takes a message to an older group, which has no keys. */
  handleOlderMessage(event: Event): Promise<void> {
    return this.older.receive(event);
  }

  /** Takes a notice of what a member of an older group has done. */
  handleOlderNotice(event: Event): Promise<void> {
    return this.older.receiveNotice(event);
  }

  /** Takes one that was sent to the user alone, but no stranger's: they would be offered as people to write to. */
  async handleKeyPackageEvent(event: Event): Promise<void> {
    if (!this.parts.records.peopleInMyGroups().includes(event.pubkey))
      return trace('dropped', event, 'its owner is a stranger');
    // A laptop answers each time when somebody looks for a new phone: see `NewPhones`.
    if (await this.keyPackages.store.isKnown(event))
      return trace('dropped', event, 'that phone is known');
    await this.keyPackages.handleKeyPackageEvent(event);
  }

  /** Takes the question of somebody who has written to the user, and may have reached another phone. */
  handleQuestionForNewPhone(event: Event): Promise<void> {
    return this.parts.newPhones.answer(event);
  }

  /** Takes an invitation that somebody has sent to the user. */
  handleWelcomeMessageEvent(welcome: PrivateEvent): Promise<void> {
    return this.invitations.handleWelcomeMessageEvent(welcome);
  }

  /** Returns the same as `createMLSGroup`. If one of them has no key package, nobody is invited. */
  async addMembersToPrivateGroup(
    privateGroupId: string,
    members: readonly string[],
    select: KeyPackageSelection,
  ): Promise<GroupDBISAR | undefined> {
    const group = this.getMine(privateGroupId);
    if (!group.isMLSGroup)
      return this.older.createPrivateGroup([...group.members, ...members], group.name);
    return this.track(this.mlsGroups.addMembersToMLSGroup(group, members, select));
  }

  async removeMembersFromPrivateGroup(
    privateGroupId: string,
    members: readonly string[],
  ): Promise<GroupDBISAR | undefined> {
    const group = this.getMine(privateGroupId);
    if (group.isMLSGroup)
      return this.track(this.mlsGroups.removeMembersFromMLSGroup(group, members));
    const others = group.members.filter((member) => !members.includes(member));
    return this.older.createPrivateGroup(others, group.name);
  }

  /**
   * Removes somebody from every group that the user may change, but from no chat of two. Where that is not possible now,
   * they are still among the members.
   */
  async removeFromAll(member: string): Promise<void> {
    const theirs = this.groupsOfSeveral().filter(
      (group) => group.members.includes(member) && mayChangeGroup(this.roleIn(group)),
    );
    await changeAll(theirs, ({ privateGroupId }) =>
      this.removeMembersFromPrivateGroup(privateGroupId, [member]),
    );
  }

  /** Renames the group for all members. An older group has the new name on this device only. */
  async updatePrivateGroupName(privateGroupId: string, newName: string): Promise<void> {
    const name = plainName(newName);
    const group = this.getMine(privateGroupId);
    if (group.isMLSGroup) return this.track(this.mlsGroups.renameMLSGroup(group, name));
    this.older.rename(group, name, this.parts.account.currentPubKey);
  }

  /** Accepts an invitation. `content` is what members of an older group read. */
  async joinGroup(privateGroupId: string, content = ''): Promise<OKEvent> {
    const { account, records } = this.parts;
    const group = records.get(privateGroupId);
    if (!group?.members.includes(account.currentPubKey))
      return { eventId: privateGroupId, status: false, message: 'group not found' };
    const joining = group.isMLSGroup
      ? this.invitations.joinMLSGroup(privateGroupId)
      : this.older.joinGroup(group, content);
    return this.track(joining);
  }

  /** Deletes an invitation that waits. One from somebody else into the same group takes its place. */
  deleteInvitation(privateGroupId: string): Promise<void> {
    return this.track(this.invitations.delete(privateGroupId));
  }

  /** Leaves the group. One with keys is deleted from this device, with its messages. */
  async leaveGroup(privateGroupId: string, content = ''): Promise<OKEvent> {
    const group = this.getPrivateGroupNotifier(privateGroupId).value;
    const leaving = group.isMLSGroup
      ? this.mlsGroups.leaveMLSGroup(group)
      : this.older.leaveGroup(group, content);
    return this.track(leaving);
  }

  /** Leaves a group as its owner, which ends it for all members. */
  async deleteAndLeave(privateGroupId: string, content = ''): Promise<OKEvent> {
    const group = this.getPrivateGroupNotifier(privateGroupId).value;
    const leaving = group.isMLSGroup
      ? this.mlsGroups.leaveMLSGroup(group)
      : this.older.deleteAndLeave(group, content);
    return this.track(leaving);
  }

  /**
   * Leaves every group that goes on without the user, and says goodbye in chats of two and in groups that would end: the
   * others keep those. Where no relay answers soon, the others hear nothing of it.
   */
  async leaveAll(): Promise<void> {
    const goOn: GroupRole[] = [GroupRole.member, GroupRole.admin];
    const left = this.groupsOfSeveral().filter((group) => goOn.includes(this.roleIn(group)));
    await Promise.all([
      changeAll(left, ({ privateGroupId }) => this.leaveGroup(privateGroupId)),
      inTime(this.sayGoodbye().catch(console.error), LONGEST_CHANGE),
    ]);
  }

  muteGroup(privateGroupId: string): void {
    this.setMute(privateGroupId, true);
  }

  unMuteGroup(privateGroupId: string): void {
    this.setMute(privateGroupId, false);
  }

  /** It is signed, since whoever was invited by a link has to sign all that they send. */
  private async sayGoodbye(): Promise<void> {
    const chats = this.groupsWithKeys().filter((group) =>
      group.isDirectMessage
        ? group.members.length === 2
        : this.roleIn(group) === GroupRole.lastAdmin,
    );
    if (!chats.length) return;
    const goodbye = await Event.from({ kind: GOODBYE }, this.parts.circle.signer);
    await changeAll(chats, (chat) => this.chat.sendMessageToMLSGroup(chat, goodbye));
  }

  private groupsOfSeveral(): GroupDBISAR[] {
    return this.groupsWithKeys().filter(({ isDirectMessage }) => !isDirectMessage);
  }

  private groupsWithKeys(): GroupDBISAR[] {
    const groups = [...this.myGroups.values()].map(({ value }) => value);
    return groups.filter(({ isMLSGroup }) => isMLSGroup);
  }

  private getMine(privateGroupId: string): GroupDBISAR {
    const { records } = this.parts;
    const group = records.checkInMyGroupList(privateGroupId) && records.get(privateGroupId);
    if (!group) throw new Failure('NotInGroupError', 'The user is not in the group');
    return group;
  }

  /** Works also while the invitation waits. A group without members has just been deleted, and would be stored anew. */
  private setMute(privateGroupId: string, mute: boolean): void {
    const { records } = this.parts;
    if (records.get(privateGroupId)?.members.length)
      records.syncGroupToDB(privateGroupId, { mute });
  }

  private track<Result>(task: Promise<Result>): Promise<Result> {
    return this.parts.circle.work.track(task);
  }
}

/** Changes the groups at once. Where that fails, the others are changed all the same. */
async function changeAll(
  groups: GroupDBISAR[],
  change: (group: GroupDBISAR) => Promise<unknown>,
): Promise<void> {
  await Promise.all(groups.map((group) => change(group).catch(console.error)));
}
