/**
 * A group goes from epoch to epoch, with one commit each. Two members may commit at once: then two epochs follow the
 * same one, and on every device the same one of them counts.
 */

/** How many stay: for late messages, and to go back when another commit turns out to count. */
const KEPT_EPOCHS = 16;

export interface Epoch {
  /** Of the event with the commit that began it. */
  readonly id: string;
  readonly number: number;
  readonly startedAt: number;
  /** Opens the group's events, in hexadecimal. Missing when the user has been removed. */
  readonly conversationKey?: string | undefined;
  /** Members who told in this epoch that they leave. */
  readonly departures: readonly string[];
  /** Missing in the first one that this device knows. */
  readonly commit?: Commit;
}

export interface Commit {
  /** The epoch in which it was made. */
  readonly follows: string;
  readonly isByAdmin: boolean;
  readonly createdAt: number;
  readonly removed: readonly string[];
  readonly hasAdded: boolean;
}

export interface Departure {
  readonly member: string;
  /** Nobody has come since. Who came later cannot check it, and obeys admins only. */
  readonly isKnownToAll: boolean;
}

/** The epochs that count, from the first one known to the current one; or from another one to the last after it. */
export function lineOf(epochs: readonly Epoch[], first = epochs[0]): Epoch[] {
  const line: Epoch[] = [];
  for (let next = first; next; next = followerOf(next, epochs)) line.push(next);
  return line;
}

/** What counts of the group's way since this epoch, or since the way to it branched off. */
export function lineSince(epoch: Epoch, epochs: readonly Epoch[]): Epoch[] {
  const line = lineOf(epochs);
  let common: Epoch | undefined = epoch;
  while (common && !line.includes(common)) common = before(common, epochs);
  return common ? line.slice(line.indexOf(common) + 1) : line;
}

/** Epochs that no commit can change any more are forgotten, with all that follows their rivals. */
export function addEpoch(epochs: readonly Epoch[], epoch: Epoch): Epoch[] {
  const all = [...epochs, epoch];
  const first = lineOf(all).at(-KEPT_EPOCHS);
  const kept = new Set<string>();
  for (const { id, commit } of all) {
    if (!first || id === first.id || (commit && kept.has(commit.follows))) kept.add(id);
  }
  return all.filter(({ id }) => kept.has(id));
}

/**
 * An admin's commit comes first: otherwise a member who was removed could undo it with a commit of an earlier date.
 * Once the group has gone on for long, no rival counts any more: most members could not go back.
 */
function followerOf({ id }: Epoch, epochs: readonly Epoch[]): Epoch | undefined {
  const rivals = epochs.filter(({ commit }) => commit?.follows === id);
  if (rivals.length < 2) return rivals[0];
  const final = rivals.find((rival) => lengthFrom(rival, epochs) >= KEPT_EPOCHS);
  return final ?? rivals.toSorted(byRank)[0];
}

function lengthFrom({ id }: Epoch, epochs: readonly Epoch[]): number {
  const followers = epochs.filter(({ commit }) => commit?.follows === id);
  return 1 + Math.max(0, ...followers.map((follower) => lengthFrom(follower, epochs)));
}

function byRank(a: Epoch, b: Epoch): number {
  if (!a.commit || !b.commit) return 0;
  return (
    Number(b.commit.isByAdmin) - Number(a.commit.isByAdmin) ||
    a.commit.createdAt - b.commit.createdAt ||
    (a.id < b.id ? -1 : 1)
  );
}

/** Who is still in the group at this epoch, but has told that they leave. */
export function departuresAt(epoch: Epoch, epochs: readonly Epoch[]): Departure[] {
  const departures = new Map<string, Departure>();
  const removed = new Set<string>();
  let isKnownToAll = true;
  const note = ({ departures: members }: Epoch) => {
    for (const member of members) {
      if (!removed.has(member) && !departures.has(member)) {
        departures.set(member, { member, isKnownToAll });
      }
    }
  };
  for (let earlier: Epoch | undefined = epoch; earlier; earlier = before(earlier, epochs)) {
    note(earlier);
    for (const member of earlier.commit?.removed ?? []) removed.add(member);
    isKnownToAll &&= !earlier.commit?.hasAdded;
  }
  // Who left after a commit that doesn't count has left all the same.
  isKnownToAll = false;
  epochs.forEach(note);
  return [...departures.values()];
}

function before({ commit }: Epoch, epochs: readonly Epoch[]): Epoch | undefined {
  return commit && epochs.find(({ id }) => id === commit.follows);
}

export function withDeparture(
  epochs: readonly Epoch[],
  { id }: Epoch,
  member: string,
): readonly Epoch[] {
  return epochs.map((epoch) =>
    epoch.id === id ? { ...epoch, departures: [...epoch.departures, member] } : epoch,
  );
}
