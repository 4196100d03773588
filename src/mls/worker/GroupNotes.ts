import { currentUnixTimestampSeconds } from '../../nostr/currentUnixTimestampSeconds.ts';
import type { Event } from '../../nostr/Event.ts';
import { type Epoch, lineOf, withoutOldest } from './epochs.ts';

/**
 * By how much the clocks of two members may differ, in seconds, where it decides who is in the group. Messages may come
 * from clocks that are more wrong, but whoever was removed could write on for as long.
 */
export const CLOCK_DIFFERENCE = 15 * 60;

/** What is known of a group beside its keys. Never changed, only replaced. */
export interface GroupNotes {
  /** The name under which relays know the group. */
  readonly nostrGroupId: string;
  readonly epochs: readonly Epoch[];
  /** Of the latest commit seen. The next one is dated later, so that they stay in order. */
  readonly latestDate: number;
  /** Commits made here in these epochs. Whatever the relay has said, each of them may still turn up and count. */
  readonly ownCommits: readonly OwnCommit[];
  /** Welcomes that have not reached the relay yet. */
  readonly invitations: readonly Invitation[];
  /** Members whose unsigned messages don't count: all but those who have proven their key to this device. */
  readonly mustSign: readonly string[];
  /** Who has brought the user in, maybe one after the other. Missing for whoever made the group. */
  readonly inviters?: readonly string[] | undefined;
  /** More events had to wait for the next commit than are kept. */
  readonly isMissingEvents: boolean;
  /** Only from earlier versions: see `openEarlyWelcomes`. */
  readonly earlyWelcomes?: readonly Event[];
}

export interface OwnCommit {
  /** Of its event, and of the epoch that it begins. */
  readonly id: string;
  readonly follows: string;
  readonly removed: readonly string[];
  readonly hasAdded: boolean;
  readonly change: Change;
  readonly invitations: readonly Invitation[];
  /** As long as it waits for the relay's answer. */
  readonly event?: Event | undefined;
  /** The change is not made again: it has been, or the relay has refused it, or it only takes back invitations. */
  readonly isSettled: boolean;
  /** The user has been invited anew since, and does not know what became of it. */
  readonly isFromEarlierStay?: true;
}

export interface Change {
  readonly add: readonly Addition[];
  readonly remove: readonly string[];
  /** Of the group, when it gets another one. Then nothing else changes. */
  readonly name?: string | undefined;
}

interface Addition {
  readonly member: string;
  readonly keyPackage: string;
}

export interface Invitation {
  readonly member: string;
  /** In which the member comes in. */
  readonly epoch: string;
  /** Among those who were invited together. */
  readonly position: number;
}

export const NO_CHANGE: Change = { add: [], remove: [] };

/** Makes one change of two: the second one decides about members that both are about. */
export function merge(first: Change, second: Change): Change {
  const decided = [...second.add.map(({ member }) => member), ...second.remove];
  return {
    add: [...first.add.filter(({ member }) => !decided.includes(member)), ...second.add],
    remove: [...first.remove.filter((member) => !decided.includes(member)), ...second.remove],
    name: second.name ?? first.name,
  };
}

/** After a commit, whether it counts or not. */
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
 * The user comes in anew, and the group begins here for them. Earlier epochs stay to read what is still on its way. Whom
 * the user has added but may not have invited yet is added once more, since nobody else invites them.
 */
export function enteredAnew(notes: GroupNotes, entry: Epoch): GroupNotes {
  const { epochs, invitations, inviters = [] } = notes;
  const { invitedBy, ...first } = entry;
  const others = epochs.filter((epoch) => epoch !== entry);
  // What the user has done later than the group is now, they have done where nobody else is.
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

/** For the next commit. */
export function nextDate({ latestDate }: GroupNotes): number {
  const next = Math.max(latestDate + 1, currentUnixTimestampSeconds());
  return next === believableDate(next) ? next : currentUnixTimestampSeconds();
}

export function believableDate(createdAt: number): number {
  return Math.min(createdAt, currentUnixTimestampSeconds() + CLOCK_DIFFERENCE);
}
