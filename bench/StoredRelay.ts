/*
 * Answers subscription requests from a fixed list of events. Sorting and serializing happen once
 * in the constructor, so an answer costs little more than a filter and some joined strings.
 */
import type { EventJson } from '../src/nostr/Event.ts';
import type { Filter } from '../src/nostr/Filter.ts';

/** As many as common relays give at once. */
const MOST_EVENTS = 500;

/** Nothing but stored events, ready to be sent. */
export class StoredRelay {
  private readonly stored: { event: EventJson; json: string }[];

  constructor(events: EventJson[]) {
    const newestFirst = events.toSorted((a, b) => b.created_at - a.created_at);
    this.stored = newestFirst.map((event) => ({ event, json: JSON.stringify(event) }));
  }

  answer(frame: string, say: (answer: string) => void): void {
    const [type, id, filter]: [string, string, Filter] = JSON.parse(frame);
    if (type !== 'REQ') return;
    // A filter without kinds matches nothing, while missing times leave the range open.
    const { kinds = [], since = 0, until = Number.POSITIVE_INFINITY, limit = MOST_EVENTS } = filter;
    const wanted = this.stored.filter(
      ({ event: { kind, created_at: time } }) =>
        kinds.includes(kind) && time >= since && time <= until,
    );
    // Cuts after sorting, so of 700 matches without a limit the 500 newest are sent.
    for (const { json } of wanted.slice(0, limit)) say(`["EVENT","${id}",${json}]`);
    say(`["EOSE","${id}"]`);
  }
}
