import type { ValueNotifier } from '../../../platform/ValueNotifier.ts';
import type { Account } from '../../account/Account.ts';
import type { UserDBISAR } from '../../account/UserDBISAR.ts';
import type { OpenCircle } from '../../circle/OpenCircle.ts';
import type { MessageDBISAR } from '../messages/MessageDBISAR.ts';
import type { GroupDBISAR } from './GroupDBISAR.ts';
import { GroupRecords } from './GroupRecords.ts';

/** Whatever it speaks of can already be read from the database. */
export interface GroupsCallBacks {
  /** The user has entered a group, or left one. */
  myGroupsUpdatedCallBack(): void;
  /** A message has come, or is being sent. */
  groupMessageCallBack(message: MessageDBISAR): void;
  /** `replacedId` is its own id, unless it had another one before. */
  groupMessageUpdateCallBack(message: MessageDBISAR, replacedId: string): void;
  /** The group and its messages are gone. */
  groupDeletedCallBack(privateGroupId: string): void;
}

/** Encrypted groups, which chats between two people are, too. Each is known by its `privateGroupId`. */
export class Groups {
  private readonly records: GroupRecords;

  constructor(
    circle: OpenCircle,
    private readonly account: Account,
    callBacks: GroupsCallBacks,
  ) {
    this.records = new GroupRecords(circle, account);
    account.whenMineChanges(['groupsList'], () => callBacks.myGroupsUpdatedCallBack());
  }

  async init(): Promise<void> {
    await this.records.load();
  }

  /** All that are known, the user's or not. */
  get groups(): ReadonlyMap<string, ValueNotifier<GroupDBISAR>> {
    return this.records.groups;
  }

  /** In the order of the user's list. */
  get myGroups(): ReadonlyMap<string, ValueNotifier<GroupDBISAR>> {
    return this.records.myGroups;
  }

  checkInMyGroupList(privateGroupId: string): boolean {
    return this.records.checkInMyGroupList(privateGroupId);
  }

  /** Shows a placeholder until the group is known. */
  getPrivateGroupNotifier(privateGroupId: string): ValueNotifier<GroupDBISAR> {
    return this.records.getPrivateGroupNotifier(privateGroupId);
  }

  /** The owner first. */
  async getAllGroupMembers(privateGroupId: string): Promise<UserDBISAR[]> {
    const group = this.groups.get(privateGroupId)?.value;
    if (!group) return [];
    const users = await this.account.getUserInfos([...group.members]);
    const isOwner = ({ pubKey }: UserDBISAR) => Number(pubKey === group.owner);
    return [...users.values()].sort((a, b) => isOwner(b) - isOwner(a));
  }

  muteGroup(privateGroupId: string): void {
    this.setMute(privateGroupId, true);
  }

  unMuteGroup(privateGroupId: string): void {
    this.setMute(privateGroupId, false);
  }

  private setMute(privateGroupId: string, mute: boolean): void {
    if (this.checkInMyGroupList(privateGroupId))
      this.records.syncGroupToDB(privateGroupId, { mute });
  }
}
