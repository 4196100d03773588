import { currentUnixTimestampSeconds } from '../../nostr/currentUnixTimestampSeconds.ts';
import type { Event } from '../../nostr/Event.ts';

/** How many epochs stay: for late messages, and to go back when another commit turns out to count. */
const KEPT_EPOCHS = 16;
/** By how much the clocks of two members may differ. */
export const CLOCK_DIFFERENCE = 15 * 60;

/** What is known of a group beside its keys. Never changed, only replaced. */
export interface GroupNotes {
  /** The name under which relays know the group. */
  readonly nostrGroupId: string;
  /** The last ones, oldest first. When the very last one has ended, the user is no longer a member. */
  readonly epochs: readonly Epoch[];
  /** Of the latest commit seen, whether it still counts or not. The next one is dated later, so they stay in order. */
  readonly latestDate: number;
  /** Commits made here that have not counted so far. Whatever the relay said, one may still turn up and count. */
  readonly ownCommits: readonly OwnCommit[];
  /** What the user changed with commits that lost against others. */
  readonly toRepeat: Change;
  /** Welcomes that have not reached the relay yet. */
  readonly invitations: readonly Invitation[];
  /** Whose unsigned messages don't count. */
  readonly mustSign: 'everybody' | readonly string[];
  /** More events had to wait for the next commit than are kept. */
  readonly isMissingEvents: boolean;
}

export interface Epoch {
  readonly number: number;
  readonly startedAt: number;
  /** Opens the group's events of this epoch, in hexadecimal. */
  readonly conversationKey: string;
  readonly departures: readonly Departure[];
  /** The commit that ended it. */
  readonly end?: Ending;
}

/** Somebody told the group that they leave, and is still in it. */
export interface Departure {
  readonly member: string;
  /** Nobody has come since. Who came later cannot check it, and obeys admins only. */
  readonly isKnownToAll: boolean;
}

export interface Rank {
  readonly isByAdmin: boolean;
  readonly createdAt: number;
  readonly eventId: string;
}

export interface Ending {
  readonly rank: Rank;
  readonly removed: readonly string[];
  readonly hasAdded: boolean;
  /** For an own commit, to make it again when another one counts after all. */
  readonly change?: Change | undefined;
}

export interface Change {
  readonly add: readonly Addition[];
  readonly remove: readonly string[];
}

export interface Addition {
  readonly member: string;
  readonly keyPackage: string;
  /** They may have followed an invitation that does not count any more. */
  readonly isAstray?: true;
}

export interface OwnCommit extends Omit<Ending, 'rank'> {
  /** The one that it ends. */
  readonly epoch: number;
  /** Its event is signed with this key, and nothing else is. */
  readonly pubkey: string;
  readonly change: Change;
  readonly invitations: readonly Invitation[];
  /** As long as it waits for the relay's answer. */
  readonly event?: Event | undefined;
}

export interface Invitation {
  readonly member: string;
  /** The commit or the group that it came with, and its place among those invited together. */
  readonly source: string;
  readonly position: number;
  readonly epoch: number;
}

export const NO_CHANGE: Change = { add: [], remove: [] };

/**
 * The same on every device. Admins come first: otherwise a member who was removed could undo it with a commit of an
 * earlier date.
 */
export function isBefore(a: Rank, b: Rank): boolean {
  if (a.isByAdmin !== b.isByAdmin) return a.isByAdmin;
  return a.createdAt < b.createdAt || (a.createdAt === b.createdAt && a.eventId < b.eventId);
}

/** Both changes, the first one first. */
export function merge(first: Change, second: Change): Change {
  const added = second.add.map(({ member }) => member);
  return {
    add: [...first.add.filter(({ member }) => !second.remove.includes(member)), ...second.add],
    remove: [...first.remove.filter((member) => !added.includes(member)), ...second.remove],
  };
}

export interface Step extends Ending {
  /** The one that ends. */
  readonly epoch: number;
  readonly invitations?: readonly Invitation[];
  /** Of the next epoch. Missing when the user has been removed. */
  readonly conversationKey: string | undefined;
}

/** After a commit has ended an epoch. What was built on another commit of the same epoch is given up. */
export function stepOn(notes: GroupNotes, step: Step): GroupNotes {
  const { epoch, rank, removed, hasAdded, change, invitations = [], conversationKey } = step;
  const kept = notes.epochs.filter(({ number }) => number < epoch);
  const [ended, ...givenUp] = notes.epochs.filter(({ number }) => number >= epoch);
  if (ended?.number !== epoch) throw new Error(`Epoch ${epoch} of the group is no longer kept`);
  const startedAt = Math.min(rank.createdAt, latestBelievable());
  const next = conversationKey && {
    number: epoch + 1,
    startedAt,
    conversationKey,
    departures: departuresAfter(ended, givenUp, step),
  };
  const oldest = epoch + 2 - KEPT_EPOCHS;
  return {
    ...notes,
    epochs: [
      ...kept.filter(({ number }) => number >= oldest),
      { ...ended, end: { rank, removed, hasAdded, change } },
      ...(next ? [next] : []),
    ],
    latestDate: Math.max(notes.latestDate, startedAt),
    ownCommits: notes.ownCommits
      .filter((commit) => commit.epoch >= oldest && commit.event?.id !== rank.eventId)
      .map((commit) => ({ ...commit, event: undefined })),
    toRepeat: lostChanges(notes, [ended, ...givenUp], rank.eventId).reduce(merge, notes.toRepeat),
    invitations: [...notes.invitations.filter((old) => old.epoch <= epoch), ...invitations],
    isMissingEvents: false,
  };
}

/** For the next commit. */
export function nextDate({ latestDate }: GroupNotes): number {
  const next = Math.max(latestDate + 1, currentUnixTimestampSeconds());
  return next > latestBelievable() ? currentUnixTimestampSeconds() : next;
}

function latestBelievable(): number {
  return currentUnixTimestampSeconds() + CLOCK_DIFFERENCE;
}

/** What the user has changed with commits that don't count now. */
function lostChanges(notes: GroupNotes, endedAnew: Epoch[], winner: string): Change[] {
  const lost = endedAnew.flatMap(({ end }) => (end?.change ? [astray(end.change)] : []));
  const overtaken = notes.ownCommits.flatMap(({ event, change }) =>
    event && event.id !== winner ? [change] : [],
  );
  return [...lost, ...overtaken];
}

function astray({ add, remove }: Change): Change {
  return { add: add.map((addition) => ({ ...addition, isAstray: true })), remove };
}

function departuresAfter(ended: Epoch, givenUp: Epoch[], { removed, hasAdded }: Step): Departure[] {
  const elsewhere = givenUp.flatMap((epoch) => epoch.departures);
  const departures = [
    ...elsewhere.map(({ member }) => ({ member, isKnownToAll: false })),
    ...ended.departures.map(({ member, isKnownToAll }) => ({
      member,
      isKnownToAll: isKnownToAll && !hasAdded,
    })),
  ];
  const latest = new Map(departures.map((departure) => [departure.member, departure]));
  return [...latest.values()].filter(({ member }) => !removed.includes(member));
}

/** Also in the epochs since, until the member is out. */
export function noteDeparture(notes: GroupNotes, announcedIn: number, member: string): GroupNotes {
  let isKnownToAll = true;
  let isOut = false;
  const epochs = notes.epochs.map((epoch) => {
    if (epoch.number < announcedIn || isOut) return epoch;
    const others = epoch.departures.filter((departure) => departure.member !== member);
    const departures = [...others, { member, isKnownToAll }];
    isOut = epoch.end?.removed.includes(member) ?? false;
    isKnownToAll &&= !epoch.end?.hasAdded;
    return { ...epoch, departures };
  });
  return { ...notes, epochs };
}
