import { currentUnixTimestampSeconds } from '../../nostr/currentUnixTimestampSeconds.ts';
import type { Event } from '../../nostr/Event.ts';
import { type Epoch, lineOf, withoutOldest } from './epochs.ts';

/**
 * How far the clocks of two members may differ, in seconds, where dates decide who is in the group. Clocks of messages
 * may be more wrong than this. But a removed member can go on writing for as long, so this limit is short.
 */
export const CLOCK_DIFFERENCE = 15 * 60;

/** What is known of a group beside its keys. Never changed, only replaced. */
export interface GroupNotes {
  /** The name under which relays know the group. */
  readonly nostrGroupId: string;
  readonly epochs: readonly Epoch[];
  /** The date of the latest commit seen. The next commit gets a later one, so that they stay in order. */
  readonly latestDate: number;
  /**
   * Commits that this device has made in these epochs. Each may still come from the relay and count, even if the relay
   * has refused it.
   */
  readonly ownCommits: readonly OwnCommit[];
  /** Welcomes that have not reached the relay yet. */
  readonly invitations: readonly Invitation[];
  /** Members whose unsigned messages don't count: all but those who have proven their key to this device. */
  readonly mustSign: readonly string[];
  /** The admins who have brought the user in. Missing if the user made the group. */
  readonly inviters?: readonly string[] | undefined;
  /** More events wait for the next commit than are kept. */
  readonly isMissingEvents: boolean;
  /** Only from earlier versions: see `openEarlyWelcomes`. */
  readonly earlyWelcomes?: readonly Event[];
}

export interface OwnCommit {
  /** The id of the commit's event, and of the epoch that it begins. */
  readonly id: string;
  readonly follows: string;
  readonly removed: readonly string[];
  readonly hasAdded: boolean;
  readonly change: Change;
  readonly invitations: readonly Invitation[];
  /** The event to send, as long as it waits for the relay's answer. */
  readonly event?: Event | undefined;
  /**
   * If the commit does not count, its change is not made again: this has happened already, or the relay has refused it,
   * or it only takes back invitations.
   */
  readonly isSettled: boolean;
  /** The user was invited into the group again since, and can't know whether this commit has counted. */
  readonly isFromEarlierStay?: true;
}

export interface Change {
  readonly add: readonly Addition[];
  readonly remove: readonly string[];
  /** The new name of the group. A change of the name changes nothing else. */
  readonly name?: string | undefined;
}

interface Addition {
  readonly member: string;
  readonly keyPackage: string;
}

export interface Invitation {
  readonly member: string;
  /** The epoch in which the member comes in. */
  readonly epoch: string;
  /** The member's place among those who were invited together. */
  readonly position: number;
}

export const NO_CHANGE: Change = { add: [], remove: [] };

/** Joins two changes. Where both are about the same member, the second one counts. */
export function merge(first: Change, second: Change): Change {
  const decided = [...second.add.map(({ member }) => member), ...second.remove];
  return {
    add: [...first.add.filter(({ member }) => !decided.includes(member)), ...second.add],
    remove: [...first.remove.filter((member) => !decided.includes(member)), ...second.remove],
    name: second.name ?? first.name,
  };
}

/** Returns the notes after a commit, whether it counts or not. */
export function withEpoch(notes: GroupNotes, epoch: Epoch): GroupNotes {
  const epochs = withoutOldest([...notes.epochs, epoch]);
  const own = notes.ownCommits.find(({ id }) => id === epoch.id);
  const invitations = [...notes.invitations, ...(own?.invitations ?? [])];
  const isKnown = (id: string) => epochs.some((known) => known.id === id);
  return {
    ...notes,
    epochs,
    latestDate: Math.max(notes.latestDate, epoch.startedAt),
    ownCommits: notes.ownCommits
      .filter((commit) => isKnown(commit.follows))
      .map((commit) => (commit === own ? { ...commit, event: undefined } : commit)),
    // Invitations into an epoch that does not count wait as long as it may still do so.
    invitations: invitations.filter(
      (invitation) => isKnown(invitation.epoch) || counts(invitation.epoch, notes.epochs),
    ),
  };
}

/**
 * Returns the notes after the user has come into the group again, which begins here for them. Earlier epochs are kept
 * to read messages that are still on their way. People whom the user has added but may not have invited yet are added
 * once more, since no other device invites them.
 */
export function enteredAnew(notes: GroupNotes, entry: Epoch): GroupNotes {
  const { epochs, invitations, inviters = [] } = notes;
  const { invitedBy, ...first } = entry;
  const others = epochs.filter((epoch) => epoch !== entry);
  // Own commits with a later number than the group has now were made on a way that the others did not go.
  const line = lineOf(epochs).filter(({ number }) => number < entry.number);
  const isDone = ({ id }: OwnCommit) =>
    line.some((epoch) => epoch.id === id) && !invitations.some(({ epoch }) => epoch === id);
  const owed = notes.ownCommits
    .filter((commit) => commit.hasAdded && !commit.isSettled && !isDone(commit))
    .map(({ event: _event, ...commit }): OwnCommit => {
      const change = { add: commit.change.add, remove: [] };
      return { ...commit, follows: entry.id, change, invitations: [], isFromEarlierStay: true };
    });
  return {
    ...notes,
    epochs: withoutOldest([first, ...others]),
    latestDate: Math.max(notes.latestDate, entry.startedAt),
    ownCommits: owed,
    invitations: [],
    inviters: [...new Set([...inviters, ...(invitedBy ? [invitedBy] : [])])],
    isMissingEvents: false,
  };
}

/** Whether an epoch counts, also one that is too old to be known. */
export function counts(id: string, epochs: readonly Epoch[]): boolean {
  const isIt = (epoch: Epoch) => epoch.id === id;
  return !epochs.some(isIt) || lineOf(epochs).some(isIt);
}

/** Returns the date for the next commit. */
export function nextDate({ latestDate }: GroupNotes): number {
  const next = Math.max(latestDate + 1, currentUnixTimestampSeconds());
  return next === believableDate(next) ? next : currentUnixTimestampSeconds();
}

export function believableDate(createdAt: number): number {
  return Math.min(createdAt, currentUnixTimestampSeconds() + CLOCK_DIFFERENCE);
}
