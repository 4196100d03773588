import type { Event } from '../../../nostr/Event.ts';
import type { Write } from '../../../platform/SqlStore.ts';
import type { Account } from '../../account/Account.ts';
import type { NotificationHelper } from '../../account/NotificationHelper.ts';
import type { OpenCircle } from '../../circle/OpenCircle.ts';
import type { MessageDBISAR } from '../messages/MessageDBISAR.ts';
import type { Messages } from '../messages/Messages.ts';
import type { GroupDBISAR } from './GroupDBISAR.ts';
import type { GroupRecords } from './GroupRecords.ts';
import type { GroupKeyPackages } from './keyPackages/GroupKeyPackages.ts';
import type { KeyPackageManager } from './keyPackages/KeyPackageManager.ts';
import type { MemberKeyPackages } from './keyPackages/MemberKeyPackages.ts';
import type { NewPhones } from './keyPackages/NewPhones.ts';

/** Each function is called once the change is in the database. */
export interface GroupsCallBacks {
  /** The user has entered a group, or left one. */
  myGroupsUpdatedCallBack(): void;
  /** A message has come, or is being sent. */
  groupMessageCallBack(message: MessageDBISAR): void;
  /** `replacedId` is the id that the message had before. Mostly it is the same. */
  groupMessageUpdateCallBack(message: MessageDBISAR, replacedId: string): void;
  /** All that was missed is here. */
  groupsCaughtUpCallBack(): void;
  /** Somebody else has ended the group, so it is about to be gone. */
  groupEndedCallBack(group: GroupDBISAR, endedBy: string): void;
  /** The group and its messages are gone. */
  groupDeletedCallBack(privateGroupId: string): void;
}

/** For what members send beside messages. */
export interface GroupEventHandler {
  readonly kinds: readonly number[];
  /** Takes events that came together. None of them can be read a second time. */
  read(events: Event[], privateGroupId: string): Promise<HandledEvents>;
}

export interface HandledEvents {
  /** What reaches the disk together with the keys that the events used up. */
  writes: Write[];
  /** Is called once everything is written. */
  tell(): void;
}

/** What all services for groups need. */
export interface GroupParts {
  readonly circle: OpenCircle;
  readonly account: Account;
  readonly messages: Messages;
  readonly notifications: NotificationHelper;
  readonly records: GroupRecords;
  readonly keyPackages: KeyPackageManager;
  readonly memberKeyPackages: MemberKeyPackages;
  readonly groupKeyPackages: GroupKeyPackages;
  readonly newPhones: NewPhones;
  readonly callBacks: GroupsCallBacks;
  readonly handlers: readonly GroupEventHandler[];
}
