import type { Write } from '../../../platform/SqlStore.ts';
import { ValueNotifier } from '../../../platform/ValueNotifier.ts';
import type { Account } from '../../account/Account.ts';
import { UserDBISAR } from '../../account/UserDBISAR.ts';
import type { OpenCircle } from '../../circle/OpenCircle.ts';
import { put, remove, update } from '../../common/database/recordType.ts';
import { shortId } from '../../common/shortId.ts';
import { adminsOf, GroupDBISAR, newGroup } from './GroupDBISAR.ts';

/** What is known of groups, and which of them the user is in: those listed in the user's own record. */
export class GroupRecords {
  /** By their `privateGroupId`. A notifier stays the same for the whole stay. */
  readonly groups: ReadonlyMap<string, ValueNotifier<GroupDBISAR>>;
  /** For code that has to follow all groups. A new group changes the user's list instead. */
  readonly lastChanged = new ValueNotifier<GroupDBISAR | undefined>(undefined);
  private readonly notifiers = new Map<string, ValueNotifier<GroupDBISAR>>();

  constructor(
    private readonly circle: OpenCircle,
    private readonly account: Account,
    private readonly membersChanged: () => void,
  ) {
    this.groups = this.notifiers;
  }

  async load(): Promise<void> {
    for (const group of await this.circle.database.find(GroupDBISAR)) {
      this.show({ ...group, name: group.name || shortId(group.privateGroupId) });
    }
  }

  /** In the order of the user's list. */
  get myGroups(): ReadonlyMap<string, ValueNotifier<GroupDBISAR>> {
    const { groupsList } = this.account.me;
    return new Map(groupsList.map((id) => [id, this.getPrivateGroupNotifier(id)]));
  }

  /** Returns the members of all groups of the user, without the user. */
  peopleInMyGroups(): string[] {
    const members = [...this.myGroups.values()].flatMap(({ value }) => value.members);
    const { currentPubKey } = this.account;
    return [...new Set(members)].filter((member) => member !== currentPubKey);
  }

  /** Returns people in groups that the user has not joined, and people who write unasked. */
  findStrangers(): Set<string> {
    const { currentPubKey, me } = this.account;
    const members = [...this.groups.values()].flatMap(({ value }) => value.members);
    // Older groups are left out: anybody who writes to several people from another app makes the user a member.
    const chosen = [...this.myGroups.values()].filter(({ value }) => value.isMLSGroup);
    const met = new Set(chosen.flatMap(({ value }) => value.members));
    const unasked = me.strangers.filter((stranger) => !met.has(stranger));
    const known = new Set([...this.peopleInMyGroups(), currentPubKey]);
    return new Set([...members.filter((member) => !known.has(member)), ...unasked]);
  }

  /** Returns the groups whose invitation waits for the user. */
  findInvitations(): GroupDBISAR[] {
    const groups = [...this.groups.values()].map(({ value }) => value);
    return groups.filter(
      ({ privateGroupId, welcomeEventString }) =>
        welcomeEventString && !this.checkInMyGroupList(privateGroupId),
    );
  }

  /** Returns one person for each invitation that waits, its first admin: a stranger could name hundreds in it. */
  findInviters(): string[] {
    return [...new Set(this.findInvitations().flatMap((group) => adminsOf(group).slice(0, 1)))];
  }

  checkInMyGroupList(privateGroupId: string): boolean {
    return this.account.me.groupsList.includes(privateGroupId);
  }

  /** Shows a placeholder until the group is known. */
  getPrivateGroupNotifier(privateGroupId: string): ValueNotifier<GroupDBISAR> {
    const placeholder = () => newGroup({ privateGroupId, name: shortId(privateGroupId) });
    return this.notifiers.get(privateGroupId) ?? this.show(placeholder());
  }

  /** Returns nothing for an unknown group. */
  get(privateGroupId: string): GroupDBISAR | undefined {
    return this.notifiers.get(privateGroupId)?.value;
  }

  /** Returns a group of the user's, by the name under which relays know it. */
  findMine(groupId: string): GroupDBISAR | undefined {
    for (const id of this.account.me.groupsList) {
      const group = this.get(id);
      if (group?.groupId === groupId) return group;
    }
  }

  /** Changes the newest record, stores it and shows it. */
  syncGroupToDB(privateGroupId: string, changes: Partial<GroupDBISAR>): GroupDBISAR {
    const group = { ...this.getPrivateGroupNotifier(privateGroupId).value, ...changes };
    this.circle.database.saveToDB(GroupDBISAR, group);
    this.show(group);
    return group;
  }

  /** For the transaction in which the user enters the group. Call `enter` afterwards. */
  writesForEntering(group: GroupDBISAR): Write[] {
    return [put(GroupDBISAR, group), this.writeForList(this.listWith(group.privateGroupId))];
  }

  async enter(group: GroupDBISAR): Promise<void> {
    this.show(group);
    await this.account.syncMe({ groupsList: this.listWith(group.privateGroupId) });
  }

  /** For the transaction in which the user is out of the group, and invited again. Call `leave` afterwards. */
  writesForInvitation(group: GroupDBISAR): Write[] {
    return [put(GroupDBISAR, group), this.writeForList(this.listWithout(group.privateGroupId))];
  }

  /** For the transaction in which the group is deleted. Call `forget` afterwards. */
  writesForForgetting(privateGroupId: string): Write[] {
    return [
      remove(GroupDBISAR, 'WHERE privateGroupId = ?', [privateGroupId]),
      this.writeForList(this.listWithout(privateGroupId)),
    ];
  }

  /** Deletes the record again, which may have been saved meanwhile: it would be an invitation that leads nowhere. */
  async forget(privateGroupId: string): Promise<void> {
    await this.leave(privateGroupId); // first, since `myGroups` brings back what is on the list
    this.notifiers.delete(privateGroupId);
    await this.circle.database.write(
      remove(GroupDBISAR, 'WHERE privateGroupId = ?', [privateGroupId]),
    );
  }

  async delete(privateGroupId: string): Promise<void> {
    await this.circle.database.write(...this.writesForForgetting(privateGroupId));
    await this.forget(privateGroupId);
  }

  /** Takes the group off the user's list. Its record stays. */
  async leave(privateGroupId: string): Promise<void> {
    await this.account.syncMe({ groupsList: this.listWithout(privateGroupId) });
  }

  private writeForList(groupsList: string[]): Write {
    return update(UserDBISAR, { groupsList }, 'WHERE pubKey = ?', [this.account.currentPubKey]);
  }

  private listWith(privateGroupId: string): string[] {
    return [...new Set([...this.account.me.groupsList, privateGroupId])];
  }

  private listWithout(privateGroupId: string): string[] {
    return this.account.me.groupsList.filter((id) => id !== privateGroupId);
  }

  private show(group: GroupDBISAR): ValueNotifier<GroupDBISAR> {
    const known = this.notifiers.get(group.privateGroupId);
    // Screens ask for unknown groups while they are drawn, when nothing may change.
    const areSame = String(known?.value.members ?? []) === String(group.members);
    if (known) {
      known.value = group;
      this.lastChanged.value = group;
    }
    const notifier = known ?? new ValueNotifier(group);
    this.notifiers.set(group.privateGroupId, notifier);
    if (!areSame) this.membersChanged();
    return notifier;
  }
}
