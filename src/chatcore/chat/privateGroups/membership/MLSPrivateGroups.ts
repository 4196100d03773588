import type { GroupPreview } from '../../../../mls/MlsEngine.ts';
import type { KeyPackageEvent } from '../../../../nostr/codecs/chats/Nip104.ts';
import { currentUnixTimestampSeconds } from '../../../../nostr/currentUnixTimestampSeconds.ts';
import type { OKEvent } from '../../../../nostr/OKEvent.ts';
import { Failure } from '../../../../platform/Failure.ts';
import { inTime } from '../../../../platform/threads/inTime.ts';
import { put } from '../../../common/database/recordType.ts';
import { isLateChange, LONGEST_CHANGE, lateChange } from '../../../common/network/lateChange.ts';
import { plainName } from '../../../common/plainName.ts';
import type { Repetition } from '../../../common/thread/Repetition.ts';
import { MessageDBISAR } from '../../messages/MessageDBISAR.ts';
import type { NoticeKind } from '../../messages/noticeContent.ts';
import type { GroupJournal } from '../conversation/GroupJournal.ts';
import { notice } from '../conversation/notices.ts';
import { fromGroupAnswer, type GroupDBISAR, newGroup } from '../GroupDBISAR.ts';
import type { GroupParts } from '../GroupParts.ts';
import { KeyPackageError } from '../keyPackages/KeyPackageError.ts';
import type { KeyPackageSelection } from '../keyPackages/MemberKeyPackages.ts';
import { FOR_THE_MOMENT, type GroupOutbox, type RefusedWelcome } from './GroupOutbox.ts';

/** Nobody could be invited: there is no new group, or nobody who would read a message. */
export class InviteSendFailureException extends Error {
  override name = 'InviteSendFailureException';
}

export interface NewGroup {
  name: string;
  /** With or without the user. */
  members: readonly string[];
  /** Who may change the group. The user has to be among them. */
  admins: readonly string[];
}

/** Changes who is in a group. A change also fails when it has to wait for a relay that does not answer. */
export class MLSPrivateGroups {
  private readonly leavingAgain: Repetition;

  constructor(
    private readonly parts: GroupParts,
    private readonly journal: GroupJournal,
    private readonly outbox: GroupOutbox,
  ) {
    this.leavingAgain = parts.circle.work.repeating(() => this.leaveLate());
  }

  /**
   * Returns nothing when somebody has no key package, since they cannot be invited. The returned group has only the members
   * whose invitation the relay has taken.
   */
  async createMLSGroup(
    { name, members, admins }: NewGroup,
    select: KeyPackageSelection,
  ): Promise<GroupDBISAR | undefined> {
    const { account, callBacks, records } = this.parts;
    const others = [...new Set(members)].filter((member) => member !== account.currentPubKey);
    const invited = others.length ? others : [account.currentPubKey];
    const isChatOfTwo = others.length === 1;
    const keyPackages = await this.findKeyPackages(invited, select, isChatOfTwo);
    if (!keyPackages) return undefined;
    const { store } = this.parts.keyPackages;
    const [other = ''] = others;
    const forThisChat = isChatOfTwo ? await store.findForNextChat(other) : undefined;

    const { group, firstLine } = await this.makeGroup(
      { name, members: invited, admins },
      keyPackages,
      beginningOf(others.length),
    );
    await records.enter(group);
    callBacks.groupMessageCallBack(firstLine);
    const id = group.privateGroupId;
    const refused = await this.outbox.change(id, async () => {});
    if (others.length && refused.length === others.length) {
      await this.journal.deleteMLSGroup(id);
      if (forThisChat) await store.keepForNextChat(forThisChat);
      const message = refused[0]?.message;
      const cause = message && new Failure('RefusedByRelayError', message);
      throw new InviteSendFailureException(message || 'Failed to send invite', { cause });
    }
    await this.outbox.takeOut(id, refused);
    this.outbox.sendSoon(id);
    await this.parts.memberKeyPackages.trackOneTimeKeyPackageUsage(keyPackages);
    return this.without(refused, group);
  }

  /** Returns the same as `createMLSGroup`. */
  async addMembersToMLSGroup(
    group: GroupDBISAR,
    members: readonly string[],
    select: KeyPackageSelection,
  ): Promise<GroupDBISAR | undefined> {
    const { engine } = this.parts.circle;
    const { mlsGroupId, privateGroupId } = group;
    const keyPackages = mlsGroupId && (await this.findKeyPackages(members, select));
    if (!keyPackages) return undefined;
    const encoded = keyPackages.map(({ encodedKeyPackage }) => encodedKeyPackage);
    const use = () => this.parts.memberKeyPackages.trackOneTimeKeyPackageUsage(keyPackages);
    const adding = this.outbox.change(privateGroupId, () =>
      explained(engine.addMembers(mlsGroupId, encoded, [...members], ownersOfLinks(keyPackages))),
    );
    const refused = await adding.catch(async (error) => {
      if (isLateChange(error)) await use();
      throw error;
    });
    await this.outbox.takeOut(privateGroupId, refused);
    const { work } = this.parts.circle;
    work.start('Sending key packages', this.outbox.sendKeyPackages(privateGroupId));
    await use();
    return this.without(refused, group);
  }

  async removeMembersFromMLSGroup(
    group: GroupDBISAR,
    members: readonly string[],
  ): Promise<GroupDBISAR> {
    const { engine } = this.parts.circle;
    const { mlsGroupId, privateGroupId } = group;
    if (!mlsGroupId) return group;
    await this.outbox.change(privateGroupId, () => engine.removeMembers(mlsGroupId, [...members]));
    return this.parts.records.get(privateGroupId) ?? group;
  }

  async renameMLSGroup({ mlsGroupId, privateGroupId }: GroupDBISAR, name: string): Promise<void> {
    const { engine } = this.parts.circle;
    if (mlsGroupId)
      await this.outbox.change(privateGroupId, () => engine.renameGroup(mlsGroupId, name));
  }

  /**
   * Leaves the group. It is deleted from this device once the relay knows it. Fails with `lateChange` when there is no answer
   * soon: then the user leaves as soon as there is one.
   */
  async leaveMLSGroup(group: GroupDBISAR): Promise<OKEvent> {
    const { work } = this.parts.circle;
    const leaving = work.track(this.tryToLeave(group));
    const result = await inTime(leaving, LONGEST_CHANGE);
    if (result) return result;
    work.start('Leaving a group', this.followLate(group, leaving));
    throw lateChange();
  }

  /** Leaves the groups of which the relay does not know yet that the user has left them. */
  leaveLate(): void {
    const { circle, records } = this.parts;
    for (const { value: group } of records.myGroups.values())
      if (group.isLeaving)
        circle.work.start('Leaving a group', this.followLate(group, this.tryToLeave(group)));
  }

  /** People have read that they leave later. If the relay refuses it then, the chat says so. */
  private async followLate(
    { privateGroupId }: GroupDBISAR,
    leaving: Promise<OKEvent>,
  ): Promise<void> {
    const { status } = await leaving;
    if (!status) this.journal.addNotice(privateGroupId, { kind: 'notChanged' });
  }

  private async tryToLeave({ groupId, mlsGroupId, privateGroupId }: GroupDBISAR): Promise<OKEvent> {
    if (!mlsGroupId) return { eventId: '', status: false, message: 'invalid mls group' };
    const { account, circle, records } = this.parts;
    const { engine } = circle;
    const isIn = () => records.checkInMyGroupList(privateGroupId);
    const members = isIn() ? (await engine.getMembers(mlsGroupId)).members : [];
    if (members.length > 1 && members.includes(account.currentPubKey)) {
      const { secret, serialized_leave } = await engine.leaveGroup(mlsGroupId);
      const { event } = await engine.createCommitMessageForGroup(groupId, secret, serialized_leave);
      records.syncGroupToDB(privateGroupId, { isLeaving: true });
      // If the app is closed now, the group has to go from here all the same.
      await circle.database.flush();
      const result = await circle.connect.sendEvent(event, { toRelays: [circle.relay] });
      // The relay may have sent the event back, which deletes the group, and its answer was lost.
      const isStillIn = !result.status && isIn();
      if (isStillIn && (result.isUnanswered || FOR_THE_MOMENT.test(result.message))) {
        this.leavingAgain.soon();
        throw lateChange();
      }
      if (isStillIn) {
        records.syncGroupToDB(privateGroupId, { isLeaving: false });
        return result;
      }
    }
    await this.journal.deleteMLSGroup(privateGroupId);
    return { eventId: privateGroupId, status: true, message: '' };
  }

  /** Returns the group as it is now, without people whose invitation was refused: their removal may have to wait. */
  private without(refused: RefusedWelcome[], before: GroupDBISAR): GroupDBISAR {
    const group = this.parts.records.get(before.privateGroupId) ?? before;
    const isRefused = (member: string) => refused.some((one) => one.member === member);
    return { ...group, members: group.members.filter((member) => !isRefused(member)) };
  }

  /**
   * A group is stored with its first line: without one, the list of chats would not show it after a crash. With a chat of
   * two it is also stored that this has begun, or people would begin another one.
   */
  private async makeGroup(
    { name, members, admins }: NewGroup,
    keyPackages: KeyPackageEvent[],
    kind: NoticeKind,
  ): Promise<{ group: GroupDBISAR; firstLine: MessageDBISAR }> {
    const { account, circle, records } = this.parts;
    const { store } = this.parts.keyPackages;
    const owner = account.currentPubKey;
    const relay = circle.relay;
    const isDirectMessage = members.length < 2;
    const isForOthers = !members.includes(owner);
    const [invited] = keyPackages;
    // Anybody can write a link. Others publish their key package themselves, from the phone that they use then.
    const heardTime = isDirectMessage && invited?.eventId ? invited.createTime * 1000 : 0;
    const values = {
      owner,
      relay,
      updateTime: currentUnixTimestampSeconds(),
      isDirectMessage,
      isUnanswered: isDirectMessage && isForOthers,
      heardTime,
      owesKeyPackage: isForOthers,
    };
    const describe = (answer: GroupPreview) => {
      const welcomeTime = answer.started_at;
      const group = newGroup({ ...fromGroupAnswer(answer), ...values, welcomeTime });
      return { group, firstLine: notice(group, { kind }, owner, values.updateTime) };
    };
    const creation = circle.engine.createGroup(
      plainName(name), // the relay takes a group whose name is too long for its invitations
      '',
      keyPackages.map(({ encodedKeyPackage }) => encodedKeyPackage),
      [...members],
      owner,
      [...admins],
      [relay],
      ownersOfLinks(keyPackages),
      (answer) => {
        const { group, firstLine } = describe(answer);
        const writes = [...records.writesForEntering(group), put(MessageDBISAR, firstLine)];
        if (isDirectMessage && invited)
          writes.push(store.writeForBeginning(invited.pubkey), store.writeForUse(invited));
        return circle.database.alongside(...writes);
      },
    );
    return describe(await explained(creation));
  }

  /** Returns nothing unless there is one for each of them. */
  private async findKeyPackages(
    members: readonly string[],
    select: KeyPackageSelection,
    isChatOfTwo = false,
  ): Promise<KeyPackageEvent[] | undefined> {
    const { account, circle, keyPackages } = this.parts;
    if (circle.isHosted) {
      const others = members.filter((member) => member !== account.currentPubKey);
      await Promise.all(others.map((member) => keyPackages.searchAndStoreKeyPackages(member)));
    }
    const found = await this.parts.memberKeyPackages.getMembersKeyPackages(
      members,
      select,
      isChatOfTwo,
    );
    return found.length === members.length ? found : undefined;
  }
}

function beginningOf(others: number): NoticeKind {
  if (!others) return 'selfChatStarted';
  return others === 1 ? 'chatStarted' : 'groupStarted';
}

/** Returns the owners of key packages from links. Anybody can write a link, so they have to sign what they write. */
function ownersOfLinks(keyPackages: KeyPackageEvent[]): string[] {
  return keyPackages.filter(({ eventId }) => !eventId).map(({ pubkey }) => pubkey);
}

async function explained<Result>(task: Promise<Result>): Promise<Result> {
  try {
    return await task;
  } catch (error) {
    throw KeyPackageError.parseError(error) ?? error;
  }
}
