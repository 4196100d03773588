import type { Event } from '../nostr/Event.ts';
import type { Write } from '../platform/SqlStore.ts';

/**
 * The encrypted groups of one account in one circle. The engine lives in the storage worker, beside its keys. When an
 * operation returns, its result is on disk; when it fails, nothing has changed.
 *
 * **A change of the group** counts only once the relay has it. `addMembers`, `removeMembers` and `renameGroup` prepare
 * a commit, `getUnsent` returns its event, and `finishCommit` takes the relay's answer. Until then the group stays as
 * it is: members can write, but another change is refused.
 *
 * **`getUnsent` returns what still has to reach the relay.** This can be a commit that the relay has not answered, also
 * after a restart; a change that lost against another one and is made again; the removal of members who left; the
 * removal of people whose inviter was removed at the same moment; and the welcomes. Call it after a start, after each
 * connection's stored events have been processed, and after each change of the group, until nothing is left. Send a
 * commit only when the stored events have been processed: otherwise it could undo what others have changed.
 *
 * **Of two commits for one epoch** the same one counts on all devices, whatever their dates: that of the admin who
 * comes first in the group's list, and any admin's before another member's. `worker/epochs.ts` has the whole rule. A
 * device that has followed the other commit goes back by itself.
 *
 * Groups are named by their MLS group id, people by their public key in hexadecimal.
 */
export interface MlsEngine {
  // Key packages: with one, others can invite its owner

  createKeyPackageForEvent(
    publicKey: string,
    relays: string[],
    client: string,
    secondsValid: number,
  ): Promise<{ encoded_key_package: string; tags: string[][] }>;

  /** Returns whether the key package was made on this device. Only then can its owner accept invitations with it. */
  getKeyPackageFromStorage(encodedKeyPackage: string): Promise<{ found: boolean }>;

  /** Returns the owner. Fails when the key package is damaged, expired, or not signed with its own key. */
  getKeyPackageOwner(encodedKeyPackage: string): Promise<{ member_pubkey: string }>;

  getCiphersuite(): Promise<{ ciphersuite: string }>;

  getExtensions(): Promise<{ extensions: string }>;

  // Groups

  /**
   * Takes one key package for each member, in the same order. `mustSign` are members whose key package came without an
   * event signed by them: their unsigned messages don't count.
   */
  createGroup(
    name: string,
    description: string,
    encodedKeyPackages: string[],
    members: string[],
    creator: string,
    admins: string[],
    relays: string[],
    mustSign?: string[],
    alongside?: Alongside<GroupPreview>,
  ): Promise<GroupPreview>;

  getGroup(groupId: Uint8Array): Promise<GroupAnswer>;

  getMembers(groupId: Uint8Array): Promise<{ members: string[] }>;

  /** Forgets the group and its keys. Earlier invitations to it don't count any more. */
  deleteGroup(groupId: Uint8Array, alongside?: Alongside<void>): Promise<void>;

  // Changes of a group

  /** Takes one key package for each new member. A member who is in the group already comes in again, with new keys. */
  addMembers(
    groupId: Uint8Array,
    encodedKeyPackages: string[],
    members: string[],
    mustSign?: string[],
  ): Promise<void>;

  removeMembers(groupId: Uint8Array, members: string[]): Promise<void>;

  /** Renames the group for all members. */
  renameGroup(groupId: Uint8Array, name: string): Promise<void>;

  getUnsent(groupId: Uint8Array): Promise<Unsent>;

  /**
   * Prepares removals that another device should have made, but has not: of members who said that they leave, and of
   * people who were invited by an admin while that admin was being removed. Call it after each connection's stored
   * events have been processed.
   */
  removeDeparted(groupId: Uint8Array): Promise<void>;

  /**
   * `isAccepted` is false only when the relay certainly does not have the event. If the relay has not answered, ask it
   * for the event by its id first. If there is still no answer, don't call this, but send the event again.
   */
  finishCommit(
    groupId: Uint8Array,
    event: Event,
    isAccepted: boolean,
    alongside?: Alongside<ProcessAnswer[]>,
  ): Promise<ProcessAnswer[]>;

  /** Call this when the relay has the welcome, or has refused it for good: it is not sent again. */
  finishWelcome(groupId: Uint8Array, member: string): Promise<void>;

  /**
   * Makes the message which tells the others that the user leaves. One of them then removes the user. Delete the group
   * when the relay has the event. `secret` belongs to the same epoch: in an event of another epoch nobody could read
   * the message.
   */
  leaveGroup(groupId: Uint8Array): Promise<{ serialized_leave: Uint8Array; secret: Uint8Array }>;

  /** Puts the message of `leaveGroup` into an event. */
  createCommitMessageForGroup(
    nostrGroupId: string,
    secret: Uint8Array,
    serialized: Uint8Array,
  ): Promise<{ event: Event }>;

  // Messages

  /** Encrypts the inner event. Returns an event that is ready to be sent. */
  createMessageForGroup(
    groupId: Uint8Array,
    innerEvent: Event,
    expiration?: string,
    alongside?: Alongside<{ event: Event }>,
  ): Promise<{ event: Event }>;

  /**
   * Reads events of one group, in any order, and applies the changes among them. An event that cannot be read yet is
   * kept, and read after the change that it waits for. There is no answer for an event that was read before, or that
   * its author had no right to send. The caller has checked the ids and signatures of the events.
   */
  processMessageForGroup(
    events: Event[],
    alongside?: Alongside<ProcessAnswer[]>,
  ): Promise<ProcessAnswer[]>;

  /** Reads the events that had to wait until the user was invited into the group again. */
  processStagedMessages(
    groupId: Uint8Array,
    alongside?: Alongside<ProcessAnswer[]>,
  ): Promise<ProcessAnswer[]>;

  // Invitations

  /** Returns the group as the user would find it. Fails as `Unreadable` when the invitation can never be accepted. */
  previewGroupFromWelcome(welcomeEvent: Event): Promise<GroupPreview>;

  /**
   * Enters the group. The caller has checked who sent the event: the engine believes the inviter about who the members
   * are, so these have to sign what they write.
   *
   * Nothing changes when the user is in this epoch already. Only an admin of the group can invite a user who is or was
   * in it. While the user is in the group, an invitation is followed at once only if it comes from the first admin or
   * from the one who brought the user in, and if the group has not changed since. Any other invitation waits until the
   * group says that this admin brings the user in again. Messages from where it leads can be read from now on:
   * `processStagedMessages` returns those that have come already.
   *
   * Fails as `Unreadable` when the invitation can never be accepted.
   */
  joinGroupFromWelcome(
    welcomeEvent: Event,
    alongside?: Alongside<GroupAnswer>,
  ): Promise<GroupAnswer>;

  /** Returns which of the user's key packages the invitation was made with. */
  findEncodedKeypackageFromWelcomeEvent(
    encodedKeyPackages: string[],
    welcomeEvent: Event,
  ): Promise<{ found: false } | { found: true; matched_index: number }>;
}

/**
 * Returns the caller's own writes for the outcome of an operation. They reach the disk in one transaction with the
 * engine's state. The function may ask the engine about key packages, but not about groups: there it waits for itself.
 */
export type Alongside<Outcome> = (outcome: Outcome) => Write[] | Promise<Write[]>;

export interface GroupAnswer {
  mls_group_id: { value: { vec: number[] } };
  epoch: number;
  members: string[];
  nostr_group_data: {
    nostr_group_id: number[];
    name: string;
    description: string;
    admin_pubkeys: string[];
  };
}

/** The group as it begins for somebody. */
export interface GroupPreview extends GroupAnswer {
  /**
   * When the change was made that the invitation belongs to, in seconds: the same for the inviter and the invited. Of
   * two invitations the later one counts.
   */
  started_at: number;
}

export interface MemberChanges {
  added_members: string[];
  removed_members: string[];
}

export interface Unsent {
  commit?: Event;
  /** `welcome_message` is for this member alone. */
  welcomes: { member_pubkey: string; welcome_message: Uint8Array }[];
}

/** The result of reading one event. */
export interface ProcessAnswer extends Partial<MemberChanges> {
  event_id: string;
  /** The date of the event, in seconds. */
  created_at: number;
  /** What a member has written. */
  message?: Event;
  /** This device has sent the event, so the relay has it. */
  is_own?: true;
  /** The group after a change, or when somebody has told that they leave. */
  group?: GroupAnswer;
  /** Who has let the user in again, after they had been removed. */
  invited_by?: string;
  /** Those of `removed_members` who had said that they leave. An admin has removed the others. */
  left_members?: string[];
  /** The member who gave the group its new name. */
  renamed_by?: string;
  /**
   * The user has left from this device: the message that says so has come back from the relay. Every member can make one
   * that looks the same, so this counts only for somebody who wants to leave.
   */
  has_left?: true;
  /**
   * Members who said that they leave, but are still in the group. `getUnsent` returns their removal on the device that
   * has to make it.
   */
  leaving_members?: string[];
  /** The ids of events whose changes were reported before, but don't count any more: this change takes their place. */
  undone_changes?: string[];
  /** The event could not be read yet, and was not kept: ask the relay for it again. */
  is_dropped?: true;
  /**
   * The event seems to belong to a later epoch: this device may have missed a change, made after this time. Only the
   * newest of several such events has this. It may also be rubbish, which anybody can send.
   */
  missed_since?: number;
  /** More events had to wait for this change than are kept: ask the relay for the group's events since then. */
  ask_again_since?: number;
}
