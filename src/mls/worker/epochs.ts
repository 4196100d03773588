/**
 * A group goes from epoch to epoch, with one commit each. Two members may commit at once: then two epochs follow the
 * same one, and on every device the same one of them counts.
 */

/** How many epochs are kept: for late messages, and to go back when another commit turns out to count. */
const KEPT_EPOCHS = 16;
/**
 * How many epochs are kept that do not count. Some are there when members change the group at the same moment. A changed
 * program can begin thousands, and each event is compared with all of them.
 */
const MOST_RIVALS = 64;
/** The length of a public key in hexadecimal. */
const KEY_LENGTH = 64;

export interface Epoch {
  /** The id of the event with the commit that began it. */
  readonly id: string;
  readonly number: number;
  readonly startedAt: number;
  /** When this device has heard of it, by its own clock. Earlier versions did not keep it. */
  readonly learntAt?: number;
  /** Opens the group's events, in hexadecimal. Missing when the user has been removed. */
  readonly conversationKey?: string | undefined;
  /** The keys with which its admins sign, in the order of their list. Missing when the user has been removed. */
  readonly adminKeys?: readonly string[] | undefined;
  /** Members who said in this epoch that they leave, by their `idOf`. Earlier versions stored their public keys. */
  readonly departures: readonly string[];
  /** The commit that began it. Missing in the first epoch that this device knows. */
  readonly commit?: Commit;
  /**
   * The admin whose invitation leads here, as long as the group has not said that this admin brings the user in.
   * Messages from here on are read all the same: the others may already see the user there.
   */
  readonly invitedBy?: string | undefined;
}

interface Commit {
  /** The epoch in which it was made. */
  readonly follows: string;
  readonly committer: string;
  /** Proves who made the commit. The name does not: an admin can bring people in under any name. */
  readonly signatureKey: string;
  readonly createdAt: number;
  readonly removed: readonly string[];
  readonly hasAdded: boolean;
  readonly hasRenamed: boolean;
  /** The commit removes the user only to bring them in anew, for which an invitation is on its way. */
  readonly isInvitation: boolean;
}

export interface Departure {
  readonly member: string;
  /** The member's `idOf`, or only its beginning, the public key. */
  readonly leaver: string;
  /**
   * Nobody has joined since the member said it. People who joined later can't check it, and accept the removal only
   * from an admin.
   */
  readonly isKnownToAll: boolean;
}

/**
 * The epochs that count, from the first known one to the current one. With `first`: from that one to the last that
 * follows it.
 */
export function lineOf(epochs: readonly Epoch[], first = epochs[0]): Epoch[] {
  const line: Epoch[] = [];
  for (let next = first; next; next = followerOf(next, epochs)) line.push(next);
  return line;
}

/**
 * The epochs that count and came after this one. If this one does not count: those that came after the two ways parted.
 */
export function lineSince(epoch: Epoch, epochs: readonly Epoch[]): Epoch[] {
  const line = lineOf(epochs);
  let common: Epoch | undefined = epoch;
  while (common && !line.includes(common)) common = before(common, epochs);
  if (common) return line.slice(line.indexOf(common) + 1);
  // It is not known where the two ways parted, since the user only reads one of them. So a removal on either of them
  // counts.
  return [...lineOf(epochs, epoch).slice(1), ...line];
}

/**
 * Whether the user is or was in this epoch. Not if an invitation only leads there, or if another epoch took its place.
 */
export function hasCounted(epoch: Epoch, epochs: readonly Epoch[]): boolean {
  const beginning = beginningOf(epoch, epochs);
  return !beginning.invitedBy && lineOf(epochs, beginning).includes(epoch);
}

/**
 * Removes the epochs that no commit can change any more, with all that follows their rivals. On ways that the user only
 * reads, epochs of the same age go, too: those from before the user came in again, and those to which others invite
 * them.
 */
export function withoutOldest(epochs: readonly Epoch[]): Epoch[] {
  const line = lineOf(epochs);
  const [begin] = line;
  if (!begin) return [];
  const first = line.at(-KEPT_EPOCHS);
  const own = withFollowers(begin, epochs);
  const others = epochs.filter(
    (epoch) => !own.includes(epoch) && (!first || epoch.startedAt >= first.startedAt),
  );
  const kept = first ? withFollowers(first, epochs) : own;
  // What follows an epoch comes after it in the list. So none stays without the one that it follows.
  const tooMany = kept.filter((epoch) => !line.includes(epoch)).slice(MOST_RIVALS);
  return [...kept.filter((epoch) => !tooMany.includes(epoch)), ...others.slice(-KEPT_EPOCHS)];
}

/**
 * The epoch that comes after this one. Members may have made several commits for it at the same time, and a removed
 * member can add one later: they still have the keys of this epoch, and can write any date.
 */
function followerOf(epoch: Epoch, epochs: readonly Epoch[]): Epoch | undefined {
  const rivals = epochs.filter(({ commit }) => commit?.follows === epoch.id);
  if (rivals.length < 2) return rivals[0];
  const claims = rivals.map((rival) => claimOf(rival, rivals, epoch, epochs));
  return claims.toSorted(compareClaims)[0]?.rival;
}

/**
 * What decides which of several commits for one epoch counts. A commit's way is the commit with all that follow it. A
 * rank is a member's place in the epoch's list of admins: 0 is the first admin, and all members who are no admins share
 * the last rank. The commit with the lower `defender` counts. If those are equal, `maker` decides, then `successor`,
 * then the date.
 *
 * In the examples Ann, Bob and Cid are the admins, in this order. Dan and Eve are members.
 */
interface Claim {
  readonly rival: Epoch;
  /**
   * The first in the list among those who made this commit, or removed the maker of a rival on its way. So a removed
   * member can't undo the removal.
   *
   * Cid renames the group, then Ann removes Bob. Now Bob sends a commit for the epoch before the new name. Bob comes
   * before Cid, but Ann has defended Cid's way against him: the new name counts, and Bob stays out.
   */
  readonly defender: number;
  /**
   * The member who made this commit.
   *
   * Ann, Bob and Cid each make one. Ann hears of Cid's first, and removes Bob after it. This defends Cid's way with
   * Ann's rank, but the commit that she made herself counts.
   */
  readonly maker: number;
  /**
   * The first in the list among those who made any commit on its way. So no date can undo what admins did since.
   *
   * Dan and Eve both remove a member who has left. Ann hears of Dan's commit, and adds somebody after it. Dan's commit
   * counts, even if Eve's has an earlier date.
   */
  readonly successor: number;
}

function claimOf(
  rival: Epoch,
  rivals: readonly Epoch[],
  previous: Epoch,
  epochs: readonly Epoch[],
): Claim {
  const others = rivals.filter((other) => other !== rival);
  const otherMakers = others.map(({ commit }) => commit?.committer);
  const way = withFollowers(rival, epochs);
  const defences = way.filter(({ commit }) =>
    commit?.removed.some((member) => otherMakers.includes(member)),
  );
  return {
    rival,
    defender: firstRankOf([rival, ...defences], previous),
    maker: firstRankOf([rival], previous),
    successor: firstRankOf(way, previous),
  };
}

function compareClaims(a: Claim, b: Claim): number {
  return (
    a.defender - b.defender ||
    a.maker - b.maker ||
    a.successor - b.successor ||
    byDate(a.rival, b.rival)
  );
}

/** Returns the lowest rank among the makers of these commits. The admins are those of the epoch before. */
function firstRankOf(commits: readonly Epoch[], { adminKeys = [] }: Epoch): number {
  const keys = commits.map(({ commit }) => commit?.signatureKey);
  const rank = adminKeys.findIndex((key) => keys.includes(key));
  return rank < 0 ? adminKeys.length : rank;
}

function byDate(a: Epoch, b: Epoch): number {
  return (a.commit?.createdAt ?? 0) - (b.commit?.createdAt ?? 0) || (a.id < b.id ? -1 : 1);
}

/** The epoch, and all that come after it on any way. */
function withFollowers(first: Epoch, epochs: readonly Epoch[]): Epoch[] {
  const ids = new Set([first.id]);
  return epochs.filter(({ id, commit }) => {
    if (commit && ids.has(commit.follows)) ids.add(id);
    return ids.has(id);
  });
}

/** The members who said that they leave, and were not removed until this epoch. */
export function departuresAt(epoch: Epoch, epochs: readonly Epoch[]): Departure[] {
  const departures = new Map<string, Departure>();
  const removed = new Set<string>();
  let isKnownToAll = true;
  const note = ({ departures: leavers }: Epoch) => {
    for (const leaver of leavers) {
      const member = leaver.slice(0, KEY_LENGTH);
      if (!removed.has(member) && !departures.has(leaver)) {
        departures.set(leaver, { member, leaver, isKnownToAll });
      }
    }
  };
  for (let earlier: Epoch | undefined = epoch; earlier; earlier = before(earlier, epochs)) {
    note(earlier);
    for (const member of earlier.commit?.removed ?? []) removed.add(member);
    isKnownToAll &&= !earlier.commit?.hasAdded;
  }
  // A member who left after a commit that doesn't count has left all the same.
  isKnownToAll = false;
  withFollowers(beginningOf(epoch, epochs), epochs).forEach(note);
  return [...departures.values()];
}

function beginningOf(epoch: Epoch, epochs: readonly Epoch[]): Epoch {
  const earlier = before(epoch, epochs);
  return earlier ? beginningOf(earlier, epochs) : epoch;
}

function before({ commit }: Epoch, epochs: readonly Epoch[]): Epoch | undefined {
  return commit && epochs.find(({ id }) => id === commit.follows);
}

export function withDeparture(
  epochs: readonly Epoch[],
  { id }: Epoch,
  leaver: string,
): readonly Epoch[] {
  return epochs.map((epoch) =>
    epoch.id === id ? { ...epoch, departures: [...epoch.departures, leaver] } : epoch,
  );
}
