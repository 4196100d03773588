import { type Filter, matchFilter } from 'nostr-tools/filter';
import type { Event } from 'nostr-tools/pure';
import { isExpired, tagOf } from './events.ts';

const DELETION = 5;
const DELETION_BY_GROUP_ADMIN = 9005;

/** The events of one relay path, the newest first. Of a replaceable event only the newest stays. */
export class EventStore {
  private readonly newestFirst: Event[] = [];
  private readonly places = new Map<string, Event>();
  private readonly deletions: Event[] = [];

  /** `mostEvents`: how many a single filter brings at the most. */
  constructor(private readonly mostEvents: number) {}

  all(): readonly Event[] {
    return this.newestFirst;
  }

  /** Returns whether the event, or a newer one that replaces it, is stored. */
  has(event: Event): boolean {
    const old = this.places.get(placeOf(event));
    return old !== undefined && (old.id === event.id || isNewer(old, event));
  }

  add(event: Event): void {
    if (this.has(event)) return;
    const place = placeOf(event);
    const old = this.places.get(place);
    if (old) this.remove(old);
    this.places.set(place, event);
    this.newestFirst.splice(this.positionOf(event), 0, event);
    if (event.kind === DELETION || event.kind === DELETION_BY_GROUP_ADMIN) this.carryOut(event);
  }

  isDeleted(event: Event): boolean {
    return this.deletions.some((deletion) => deletes(deletion, event));
  }

  /** Returns the newest addressable event with this kind, author and "d" tag. */
  latest(kind: number, author: string, identifier: string): Event | undefined {
    return this.places.get(`${kind}:${author}:${identifier}`);
  }

  /** Newest first, each event once, each filter with its own limit. */
  find(filters: Filter[], mayRead: (event: Event) => boolean): Set<Event> {
    return new Set(filters.flatMap((filter) => this.findOne(filter, mayRead)));
  }

  private findOne(filter: Filter, mayRead: (event: Event) => boolean): Event[] {
    const limit = Math.min(filter.limit ?? this.mostEvents, this.mostEvents);
    const found: Event[] = [];
    for (const event of this.newestFirst) {
      if (found.length >= limit) break;
      if (matchFilter(filter, event) && !isExpired(event) && mayRead(event)) found.push(event);
    }
    return found;
  }

  private carryOut(deletion: Event): void {
    this.deletions.push(deletion);
    for (const event of this.newestFirst.filter((event) => deletes(deletion, event))) {
      this.remove(event);
    }
  }

  private remove(event: Event): void {
    this.places.delete(placeOf(event));
    this.newestFirst.splice(this.newestFirst.indexOf(event), 1);
  }

  /** Searches by halves, since tests store thousands of events. */
  private positionOf(event: Event): number {
    let [from, to] = [0, this.newestFirst.length];
    while (from < to) {
      const middle = (from + to) >> 1;
      if (isNewer(this.newestFirst[middle] as Event, event)) from = middle + 1;
      else to = middle;
    }
    return from;
  }
}

/** Events with the same place replace each other. */
function placeOf(event: Event): string {
  const { kind, pubkey, id } = event;
  if (kind === 0 || kind === 3 || (kind >= 10_000 && kind < 20_000)) return `${kind}:${pubkey}:`;
  if (kind >= 30_000 && kind < 40_000) return `${kind}:${pubkey}:${tagOf(event, 'd') ?? ''}`;
  return id;
}

/** Authors delete what is theirs; a group's admins (the relay has checked that) what is in the group. */
function deletes(deletion: Event, event: Event): boolean {
  const isAllowed =
    deletion.kind === DELETION
      ? deletion.pubkey === event.pubkey && event.kind !== DELETION
      : tagOf(deletion, 'h') === tagOf(event, 'h');
  const names = (tag: string, value: string) =>
    deletion.tags.some(([name, named]) => name === tag && named === value);
  const isOlder = event.created_at <= deletion.created_at;
  return isAllowed && (names('e', event.id) || (isOlder && names('a', placeOf(event))));
}

function isNewer(a: Event, b: Event): boolean {
  return a.created_at > b.created_at || (a.created_at === b.created_at && a.id < b.id);
}
