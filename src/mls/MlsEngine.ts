import type { Event } from '../nostr/Event.ts';
import type { Write } from '../platform/SqlStore.ts';

/**
 * The encrypted groups of one account in one circle. The engine lives in the storage worker, beside its keys. Each
 * operation is on disk when it answers, and one that fails has changed nothing.
 *
 * **A change of the group** counts only once the relay has it. `addMembers`, `removeMembers` and `renameGroup` prepare a
 * commit, `getUnsent` gives its event, and `finishCommit` tells what the relay said. Until then the group stays as it is:
 * messages go on, another change is refused.
 *
 * **What has still to reach the relay** is told by `getUnsent`: the commit that no answer came for, also after a
 * restart; the one that lost against another and is made again, or, when the other one has removed the user, taken back;
 * what somebody else lost who has been removed, and may never hear of it; the removal of members who left; and the
 * welcomes. Ask after a start, after each connection's stored events have been processed, and whenever the group has
 * changed, until nothing is left. Send a commit only when the stored events have been processed: one that was made
 * without knowing them could undo what others have changed.
 *
 * **Of two commits for one epoch** the same one counts everywhere, whatever their dates: that of whoever stands first
 * in the group's list of admins, and an admin's before another member's. Nobody undoes their own removal by somebody who
 * stands before them, also not with a commit for an earlier epoch. Only among equals the smaller (`created_at`, id)
 * decides. Who followed the other commit goes back by itself.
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

  /** Whether it was made here, so that its owner can accept invitations with it. */
  getKeyPackageFromStorage(encodedKeyPackage: string): Promise<{ found: boolean }>;

  /** Whom it invites. Fails when it is damaged, expired, or not signed with its own key. */
  getKeyPackageOwner(encodedKeyPackage: string): Promise<{ member_pubkey: string }>;

  getCiphersuite(): Promise<{ ciphersuite: string }>;

  getExtensions(): Promise<{ extensions: string }>;

  // Groups

  /**
   * One key package for each member, in the same order. `mustSign` are those whose key package came without an event of
   * theirs: nothing unsigned counts as written by them.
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

  /** One key package for each new member. Somebody who is in the group already gets in anew, with other keys. */
  addMembers(
    groupId: Uint8Array,
    encodedKeyPackages: string[],
    members: string[],
    mustSign?: string[],
  ): Promise<void>;

  removeMembers(groupId: Uint8Array, members: string[]): Promise<void>;

  /** For everybody in it. */
  renameGroup(groupId: Uint8Array, name: string): Promise<void>;

  getUnsent(groupId: Uint8Array): Promise<Unsent>;

  /**
   * Prepares the removal of members who have told that they leave, and of people whom somebody has invited while being
   * removed, should those whose turn it was not have done it. Call it after each connection's stored events have been
   * processed.
   */
  removeDeparted(groupId: Uint8Array): Promise<void>;

  /**
   * `isAccepted` is false only when the relay certainly does not have the event: after a try without an answer, ask for
   * it by its id first. Without any answer call nothing, and send it again.
   */
  finishCommit(
    groupId: Uint8Array,
    event: Event,
    isAccepted: boolean,
    alongside?: Alongside<ProcessAnswer[]>,
  ): Promise<ProcessAnswer[]>;

  /** The relay has the welcome, or refused it for good: it is not to be sent again. */
  finishWelcome(groupId: Uint8Array, member: string): Promise<void>;

  /**
   * Tells the others, one of whom removes the user. Delete the group when the relay has the event. `secret` is of the
   * same epoch: in an event of another one nobody could read the departure.
   */
  leaveGroup(groupId: Uint8Array): Promise<{ serialized_leave: Uint8Array; secret: Uint8Array }>;

  /** The event around a departure. */
  createCommitMessageForGroup(
    nostrGroupId: string,
    secret: Uint8Array,
    serialized: Uint8Array,
  ): Promise<{ event: Event }>;

  // Messages

  /** Encrypts the inner event. The answer is ready to be sent. */
  createMessageForGroup(
    groupId: Uint8Array,
    innerEvent: Event,
    expiration?: string,
    alongside?: Alongside<{ event: Event }>,
  ): Promise<{ event: Event }>;

  /**
   * Reads events of one group, in any order, and applies the changes among them. What cannot be read yet is kept, and
   * read after the change that it waits for. The answers tell what there is to tell: nothing comes of an event that was
   * read before, or that nobody in the group may send. Ids and signatures of the events have been checked.
   */
  processMessageForGroup(
    events: Event[],
    alongside?: Alongside<ProcessAnswer[]>,
  ): Promise<ProcessAnswer[]>;

  /** Reads what could not be read before the user was invited into the group again. */
  processStagedMessages(
    groupId: Uint8Array,
    alongside?: Alongside<ProcessAnswer[]>,
  ): Promise<ProcessAnswer[]>;

  // Invitations

  /** The group as the user would find it. Fails as `Unreadable` when the invitation can never be accepted. */
  previewGroupFromWelcome(welcomeEvent: Event): Promise<GroupPreview>;

  /**
   * The event has to come from whom it names: whoever invites is believed about the members, who therefore have to sign
   * what they write. Nothing changes when the user is in the group in the same epoch. One that the user was in is only
   * entered anew for one of its admins. While the user is in it, that is its first admin or whoever has brought them in;
   * another one's invitation, or one since which the group has gone on, waits until the group says that they bring the
   * user in anew, and is followed then. What is said where it leads can be read from now on: `processStagedMessages`
   * gives what has come already. Fails as `Unreadable` when the invitation can never be accepted.
   */
  joinGroupFromWelcome(
    welcomeEvent: Event,
    alongside?: Alongside<GroupAnswer>,
  ): Promise<GroupAnswer>;

  /** Which of the user's key packages the invitation was made with. */
  findEncodedKeypackageFromWelcomeEvent(
    encodedKeyPackages: string[],
    welcomeEvent: Event,
  ): Promise<{ found: false } | { found: true; matched_index: number }>;
}

/**
 * The caller's own writes for what an operation brought about: they reach the disk in one transaction with the
 * engine's state. It must not call the engine, which waits for it.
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
   * Of the change that the invitation came with, in seconds: the same for whoever invites and the invited. Of two
   * invitations the later one counts.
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

/** What came of one event. */
export interface ProcessAnswer extends Partial<MemberChanges> {
  event_id: string;
  /** Of the event, in seconds. */
  created_at: number;
  /** What a member has written. */
  message?: Event;
  /** This device has sent the event, so the relay has it. */
  is_own?: true;
  /** The group after a change, or when somebody has told that they leave. */
  group?: GroupAnswer;
  /** Who has given it the name that it has now. */
  renamed_by?: string;
  /** The user has, from this device: the departure has come back from the relay. */
  has_left?: true;
  /** Who is still in it, but has told that they leave. Whoever is to remove them finds it in `getUnsent`. */
  leaving_members?: string[];
  /** The events of changes that were told before and do not count: this one takes their place. */
  undone_changes?: string[];
  /** There was no use for the event yet, nor room to keep it: it comes from the relay when it is asked for again. */
  is_dropped?: true;
  /** More had to wait for this change than is kept: ask the relay for the group's events since then. */
  ask_again_since?: number;
}
