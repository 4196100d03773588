import { ValueNotifier } from '../../../platform/ValueNotifier.ts';
import type { Account } from '../../account/Account.ts';
import type { OpenCircle } from '../../circle/OpenCircle.ts';
import { GroupDBISAR, newGroup, shortGroupId } from './GroupDBISAR.ts';

/** What is known of groups, and which of them the user is in: those listed in the user's own record. */
export class GroupRecords {
  /** By their `privateGroupId`. A notifier stays the same for the whole stay. */
  readonly groups: ReadonlyMap<string, ValueNotifier<GroupDBISAR>>;
  private readonly notifiers = new Map<string, ValueNotifier<GroupDBISAR>>();

  constructor(
    private readonly circle: OpenCircle,
    private readonly account: Account,
  ) {
    this.groups = this.notifiers;
  }

  async load(): Promise<void> {
    for (const group of await this.circle.database.find(GroupDBISAR)) {
      this.show({ ...group, name: group.name || shortGroupId(group) });
    }
  }

  /** In the order of the user's list. */
  get myGroups(): ReadonlyMap<string, ValueNotifier<GroupDBISAR>> {
    const { groupsList } = this.account.me;
    return new Map(groupsList.map((id) => [id, this.getPrivateGroupNotifier(id)]));
  }

  checkInMyGroupList(privateGroupId: string): boolean {
    return this.account.me.groupsList.includes(privateGroupId);
  }

  /** Shows a placeholder until the group is known. */
  getPrivateGroupNotifier(privateGroupId: string): ValueNotifier<GroupDBISAR> {
    const notifier =
      this.notifiers.get(privateGroupId) ?? new ValueNotifier(newGroup(privateGroupId));
    this.notifiers.set(privateGroupId, notifier);
    return notifier;
  }

  /** Changes the newest record, stores it and shows it. */
  syncGroupToDB(privateGroupId: string, changes: Partial<GroupDBISAR>): GroupDBISAR {
    const group = { ...this.getPrivateGroupNotifier(privateGroupId).value, ...changes };
    this.circle.database.saveToDB(GroupDBISAR, group);
    this.show(group);
    return group;
  }

  private show(group: GroupDBISAR): void {
    this.getPrivateGroupNotifier(group.privateGroupId).value = group;
  }
}
