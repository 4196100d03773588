import type { ProcessAnswer } from '../../../../mls/MlsEngine.ts';
import { parseJson } from '../../../../nostr/checked.ts';
import { Nip104 } from '../../../../nostr/codecs/chats/Nip104.ts';
import { currentUnixTimestampSeconds } from '../../../../nostr/currentUnixTimestampSeconds.ts';
import { Event } from '../../../../nostr/Event.ts';
import type { OKEvent } from '../../../../nostr/OKEvent.ts';
import { trace } from '../../../../nostr/trace.ts';
import { isUnreadable, Unreadable } from '../../../../nostr/Unreadable.ts';
import { Failure } from '../../../../platform/Failure.ts';
import { messageOf } from '../../../../platform/messageOf.ts';
import { inTime } from '../../../../platform/threads/inTime.ts';
import { notInFuture } from '../../../common/believableTime.ts';
import { Turns } from '../../../common/thread/Turns.ts';
import type { PrivateEvent } from '../../contacts/Contacts.ts';
import type { GroupInbox } from '../conversation/GroupInbox.ts';
import type { GroupJournal } from '../conversation/GroupJournal.ts';
import { fromGroupAnswer, type GroupDBISAR, newGroup, otherPubkey } from '../GroupDBISAR.ts';
import type { GroupParts } from '../GroupParts.ts';

/** By how much the clock of somebody who invites may differ. */
const ONE_HOUR = 3600;
/** In seconds: two people who begin a chat within it have done so at once. */
const ONE_MINUTE = 60;
/** In milliseconds: an invitation waits for its sender's name, so that the chat has one from the start. */
const LONGEST_WAIT_FOR_NAME = 3000;
/** How many other invitations into the same group are kept. */
const MOST_OTHERS = 8;
/**
 * When so many wait, a stranger's new one takes the place of the oldest. A link that many people know brings anybody's
 * invitations, of forty kilobytes each, and with thousands of them a phone could not enter the circle again.
 */
const MOST_WAITING = 100;

/** Invitations into groups. Each waits until the user joins. */
export class GroupInvitations {
  private readonly turns = new Turns();

  constructor(
    private readonly parts: GroupParts,
    private readonly journal: GroupJournal,
    private readonly inbox: GroupInbox,
    /** Asks the relay again for invitations that had no room. */
    private readonly askAgain: () => void,
  ) {}

  /** Fails as `Unreadable` only when the invitation is certainly not for this device. */
  async handleWelcomeMessageEvent({ event, wrapId, relay }: PrivateEvent): Promise<void> {
    Nip104.decodeWelcomeEvent(event);
    // Without a signature anybody could invite in the name of a friend, and read what the user then writes to them.
    if (!event.isSealed) throw new Unreadable('Nobody has signed the invitation');
    if (this.isTooOld(event)) {
      this.parts.circle.eventCache.seenEventIds.delete(wrapId); // it may come again
      return trace('dropped', event, 'too many later ones wait');
    }
    const preview = await this.parts.circle.engine.previewGroupFromWelcome(event);
    const invitation = newGroup({
      ...fromGroupAnswer(preview),
      relay,
      updateTime: notInFuture(event.createdAt),
      isDirectMessage: preview.members.length < 3,
      heardTime: notInFuture(event.createdAt) * 1000,
      welcomeEventString: JSON.stringify(Event.toJson(event)),
      welcomeWrapperEventId: wrapId,
      welcomeTime: preview.started_at,
    });
    const { privateGroupId } = invitation;
    const isMutual = this.isMutual(invitation, event);
    // The user may just be joining with an earlier one.
    await this.turns.run(privateGroupId, () => this.take(invitation, event));
    if (isMutual) this.joinFriend(invitation, event);
  }

  /** Joins a friend whose invitation has come while the user's own to them was being made. */
  joinMutual(): void {
    for (const invitation of this.parts.records.findInvitations()) {
      const event = welcomeOf(invitation);
      const isNew = invitation.heardTime > Date.now() - ONE_MINUTE * 1000;
      if (event && isNew && this.isMutual(invitation, event)) this.joinFriend(invitation, event);
    }
  }

  /**
   * Whether two people have begun a chat at once, as when each has scanned the other one's code. Then both have agreed
   * already: they would wait for each other in two chats. The second invitation from somebody is one to be asked about.
   */
  private isMutual(invitation: GroupDBISAR, { pubkey }: Event): boolean {
    const { currentPubKey } = this.parts.account;
    const [own, ...others] = this.ownChatsWith(pubkey);
    if (!this.isChatWith(pubkey, invitation) || own?.owner !== currentPubKey || others.length)
      return false;
    // Their answer may come before the invitation that they have sent at the same time.
    const isAsOld = Math.abs(own.welcomeTime - invitation.welcomeTime) < ONE_MINUTE;
    return own.isUnanswered || isAsOld;
  }

  /** Of several invitations that have come together, it joins the first. */
  private joinFriend(invitation: GroupDBISAR, { pubkey }: Event): void {
    const { circle, records } = this.parts;
    const { privateGroupId, welcomeWrapperEventId } = invitation;
    const joining = this.turns.run(pubkey, async () => {
      const waiting = records.get(privateGroupId);
      // Somebody else's may wait under the same name, and nobody has agreed to that.
      const isTheirs = waiting?.welcomeWrapperEventId === welcomeWrapperEventId;
      if (isTheirs && this.ownChatsWith(pubkey).length === 1)
        await this.joinMLSGroup(privateGroupId);
    });
    circle.work.start('Joining a friend', joining);
  }

  private ownChatsWith(pubKey: string): GroupDBISAR[] {
    const groups = [...this.parts.records.myGroups.values()].map(({ value }) => value);
    return groups.filter((group) => this.isChatWith(pubKey, group));
  }

  private isChatWith(pubKey: string, group: GroupDBISAR): boolean {
    return group.isDirectMessage && otherPubkey(group, this.parts.account.currentPubKey) === pubKey;
  }

  joinMLSGroup(eventId: string): Promise<OKEvent> {
    return this.makingRoom(() => this.turns.run(eventId, () => this.accept(eventId)));
  }

  private async accept(eventId: string): Promise<OKEvent> {
    const { circle, records } = this.parts;
    const group = records.get(eventId);
    const welcome = group && welcomeOf(group);
    if (!welcome) return { eventId, status: false, message: 'no welcome messages' };
    await this.refuseNamesake(group);
    await this.join({ ...group, otherInvitations: [] }, welcome);
    // Another invitation may be newer, and have other keys for the user.
    const reading = this.handleAgain(group.otherInvitations);
    circle.work.start('Reading other invitations into a group', reading);
    return { eventId, status: true, message: '' };
  }

  /** Deletes an invitation that waits. That of somebody else into the same group is shown instead. */
  delete(privateGroupId: string): Promise<void> {
    return this.makingRoom(async () => {
      const group = await this.remove(privateGroupId);
      if (!group) return;
      await this.handleAgain(group.otherInvitations);
      await this.forgetStrangers(group.members);
    });
  }

  /** Returns the deleted invitation, or nothing if the user has just joined. */
  private remove(privateGroupId: string): Promise<GroupDBISAR | undefined> {
    return this.turns.run(privateGroupId, async () => {
      const waiting = this.parts.records.findInvitations();
      const group = waiting.find((one) => one.privateGroupId === privateGroupId);
      if (group) await this.journal.deleteMLSGroup(privateGroupId);
      return group;
    });
  }

  /** Runs what takes an invitation off a list that may be full. */
  private async makingRoom<Result>(operation: () => Promise<Result>): Promise<Result> {
    const isFull = () => this.parts.records.findInvitations().length >= MOST_WAITING;
    const wasFull = isFull();
    const result = await operation();
    if (wasFull && !isFull()) this.askAgain();
    return result;
  }

  /** Forgets people who are known only from an invitation: they would be offered for new groups, with their pictures. */
  private async forgetStrangers(people: readonly string[]): Promise<void> {
    const { account, keyPackages, records } = this.parts;
    const reachable = await keyPackages.store.getAllUsersWithLocalKeyPackages();
    const members = [...records.groups.values()].flatMap(({ value }) => value.members);
    const known = new Set([...reachable, ...members, account.currentPubKey]);
    await account.forget(people.filter((pubKey) => !known.has(pubKey)));
  }

  private async handleAgain(invitations: readonly string[]): Promise<void> {
    for (const text of invitations) {
      const invitation: PrivateEvent = JSON.parse(text);
      await this.handleWelcomeMessageEvent(invitation).catch((error) => {
        if (!isUnreadable(error)) throw error;
        trace('dropped', invitation.event, messageOf(error));
      });
    }
  }

  /** Fails if the user has another group of this name on the relay: anybody who knows the name can make one. */
  private async refuseNamesake({ groupId, privateGroupId }: GroupDBISAR): Promise<void> {
    const { account, messages, records } = this.parts;
    const namesake = records.findMine(groupId);
    if (!namesake || namesake.privateGroupId === privateGroupId) return;
    if (!namesake.isDirectMessage) throw new Failure('GroupInTheWayError', namesake.name);
    const chat = { groupId: namesake.privateGroupId, limit: 1 };
    // If the user has cleared that chat, it comes back into the list, where they can delete it for both.
    if (!(await messages.loadMessagesFromDB(chat)).length)
      this.journal.addNotice(namesake.privateGroupId, { kind: 'chatStarted' });
    const user = await account.getUserInfo(otherPubkey(namesake, account.currentPubKey));
    throw new Failure('ChatInTheWayError', user?.nickName || user?.name || namesake.name);
  }

  private async take(invitation: GroupDBISAR, event: Event): Promise<void> {
    const { account, records } = this.parts;
    const { privateGroupId, isDirectMessage, welcomeTime } = invitation;
    const known = records.get(privateGroupId);
    if (known && records.checkInMyGroupList(privateGroupId)) {
      // The user may have lost the group's keys, and is invited again.
      if (!this.isFromFormerAdmin(known, event)) return this.join(invitation, event);
      await this.giveUp(known, invitation);
    } else {
      const first = known && welcomeOf(known);
      if (first && first.pubkey !== event.pubkey) return this.putAside(known, invitation, event);
      if (!isLater(welcomeTime, known?.welcomeTime ?? 0))
        return trace('dropped', event, 'a later invitation waits');
      if (!first) for (const group of this.findInTheWayOf(event)) await this.leaveOut(group);
    }
    if (!(await account.getUserInfo(event.pubkey))?.lastUpdatedTime)
      await inTime(account.profile.reloadProfileFromRelay(event.pubkey), LONGEST_WAIT_FOR_NAME);
    const { mute, otherInvitations } = records.getPrivateGroupNotifier(privateGroupId).value;
    records.syncGroupToDB(privateGroupId, { ...invitation, mute, otherInvitations });
    const kind = isDirectMessage ? 'invitedToChat' : 'invitedToGroup';
    const notice = { kind, people: [event.pubkey] } as const;
    // The invitation may have waited for the relay, together with the first texts. The line stands above them, also in the
    // same second.
    const invitedAt = Math.min(notInFuture(event.createdAt), welcomeTime || event.createdAt);
    this.journal.addNotice(privateGroupId, notice, invitedAt - 1);
  }

  /** Returns the invitations that have to go before this one has room: the oldest of strangers, and never a friend's. */
  private findInTheWayOf({ pubkey }: Event): GroupDBISAR[] {
    const waiting = this.parts.records.findInvitations();
    const tooMany = waiting.length + 1 - MOST_WAITING;
    if (tooMany <= 0) return [];
    const friends = this.parts.records.peopleInMyGroups();
    if (friends.includes(pubkey)) return [];
    const inTheWay: GroupDBISAR[] = [];
    for (const group of waiting.sort((one, other) => one.updateTime - other.updateTime)) {
      if (inTheWay.length === tooMany) break;
      if (!friends.includes(welcomeOf(group)?.pubkey ?? '')) inTheWay.push(group);
    }
    return inTheWay;
  }

  /** Whether the list is full of later invitations. With a date that is far ahead, one could keep out all others. */
  private isTooOld(event: Event): boolean {
    const [oldest] = this.findInTheWayOf(event);
    return (
      oldest !== undefined && (isFarAhead(event.createdAt) || event.createdAt <= oldest.updateTime)
    );
  }

  /** Deletes a stranger's invitation for which there is no room. It does not count as handled, and may come again. */
  private async leaveOut({ privateGroupId }: GroupDBISAR): Promise<void> {
    const group = await this.remove(privateGroupId);
    if (!group) return;
    const others = group.otherInvitations.map((text): PrivateEvent => JSON.parse(text));
    const wrapIds = [group.welcomeWrapperEventId ?? '', ...others.map(({ wrapId }) => wrapId)];
    await this.parts.circle.eventCache.forget(wrapIds);
    await this.forgetStrangers(group.members);
  }

  /**
   * Whether the invitation is from an admin who had left before the user was removed. They may have come back since, or may
   * use the group's name for a group of their own. This device cannot know it, so the user decides.
   */
  private isFromFormerAdmin({ adminPubkeys, members }: GroupDBISAR, { pubkey }: Event): boolean {
    const { currentPubKey } = this.parts.account;
    const isAnybodyIn = [currentPubKey, pubkey].some((person) => members.includes(person));
    return adminPubkeys.includes(pubkey) && !isAnybodyIn;
  }

  /** Replaces a group from which the user was removed by an invitation that waits. The messages stay. */
  private async giveUp({ mlsGroupId, mute }: GroupDBISAR, invitation: GroupDBISAR): Promise<void> {
    const { circle, records } = this.parts;
    const waiting = { ...invitation, mute };
    const writes = records.writesForInvitation(waiting);
    if (mlsGroupId)
      await circle.engine.deleteGroup(mlsGroupId, () => circle.database.alongside(...writes));
    // The chat offers to join as soon as the user is out.
    records.syncGroupToDB(invitation.privateGroupId, waiting);
    await records.leave(invitation.privateGroupId);
  }

  /** Keeps a second invitation for later: a stranger who knows the group's id could lead the user into another group. */
  private putAside(
    { otherInvitations, privateGroupId }: GroupDBISAR,
    { relay = '', welcomeWrapperEventId: wrapId = '' }: GroupDBISAR,
    event: Event,
  ): void {
    if (otherInvitations.length >= MOST_OTHERS) {
      trace('dropped', event, 'too many invitations wait');
      return;
    }
    const other: PrivateEvent = { event, wrapId, relay };
    this.parts.records.syncGroupToDB(privateGroupId, {
      otherInvitations: [...otherInvitations, JSON.stringify(other)],
    });
  }

  /** Enters the group. Nothing changes when it has gone on since the invitation. */
  private async join(invitation: GroupDBISAR, welcome: Event): Promise<void> {
    const { keyPackages, memberKeyPackages, records } = this.parts;
    const { isDirectMessage, privateGroupId } = invitation;
    const isIn = records.checkInMyGroupList(privateGroupId);
    await (isIn ? this.enterAnew(invitation, welcome) : this.enter(invitation, welcome));
    if (isDirectMessage) await keyPackages.store.chatHasBegun(welcome.pubkey);
    await memberKeyPackages.trackKeyPackageUsageForWelcome(welcome);
  }

  private async enter(invitation: GroupDBISAR, welcome: Event): Promise<void> {
    const { circle, records } = this.parts;
    const values = {
      updateTime: currentUnixTimestampSeconds(),
      owesKeyPackage: true,
      askAgainSince: invitation.welcomeTime - ONE_HOUR,
    };
    const joined: GroupDBISAR[] = [];
    await circle.engine.joinGroupFromWelcome(welcome, (answer) => {
      const group = { ...invitation, ...fromGroupAnswer(answer), ...values };
      joined.push(group);
      return circle.database.alongside(...records.writesForEntering(group));
    });
    // The engine may know the group from before, while the user's list doesn't.
    if (!joined.length) await records.enter(invitation);
    for (const group of joined) {
      await records.enter(group);
      await this.inbox.enteredAgain(group, group.askAgainSince);
    }
  }

  /** Gives new keys to a user who is in the group already. The chat tells who has joined or left, as after any change. */
  private async enterAnew(invitation: GroupDBISAR, welcome: Event): Promise<void> {
    const { account, circle, records } = this.parts;
    const { privateGroupId, welcomeTime } = invitation;
    const since = welcomeTime - ONE_HOUR;
    const changes = await this.journal.follow(privateGroupId, async (alongside) => {
      const answers: ProcessAnswer[] = [];
      await circle.engine.joinGroupFromWelcome(welcome, (group) => {
        // The user may have heard of their removal only a moment ago.
        const { members: before } = records.getPrivateGroupNotifier(privateGroupId).value;
        const wasIn = before.includes(account.currentPubKey);
        answers.push({
          event_id: welcome.id,
          created_at: notInFuture(welcome.createdAt),
          group,
          added_members: group.members.filter((member) => !before.includes(member)),
          removed_members: before.filter((member) => !group.members.includes(member)),
          ask_again_since: since,
          ...(wasIn ? {} : { invited_by: welcome.pubkey }),
        });
        return alongside(answers);
      });
      return answers;
    });
    const group = records.get(privateGroupId);
    if (!group) return;
    if (changes.length) records.syncGroupToDB(privateGroupId, { owesKeyPackage: true });
    // Also when the user cannot come in yet: what is said there can be read.
    await this.inbox.enteredAgain(group, since);
  }
}

function welcomeOf({ welcomeEventString }: GroupDBISAR): Event | undefined {
  return welcomeEventString ? Event.fromJson(parseJson(welcomeEventString)) : undefined;
}

/** Compares the times of two invitations. One from a clock that was far ahead gives way to one from a right clock. */
function isLater(time: number, known: number): boolean {
  return time > known || (isFarAhead(known) && !isFarAhead(time));
}

function isFarAhead(time: number): boolean {
  return time > currentUnixTimestampSeconds() + ONE_HOUR;
}
