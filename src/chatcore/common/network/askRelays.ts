import type { Event } from '../../../nostr/Event.ts';
import type { Filter } from '../../../nostr/Filter.ts';
import { Failure } from '../../../platform/Failure.ts';
import type { Connect } from './Connect.ts';

/** What the circle's relays have at the moment. Fails when none of them tells all it has. */
export function fetchEvents(connect: Connect, filter: Filter, relays?: string[]): Promise<Event[]> {
  return new Promise((resolve, reject) => {
    const events: Event[] = [];
    let isAnswered = false;
    connect.addSubscription([filter], (event) => void events.push(event), {
      relays,
      eoseCallBack: ({ status }, _, unfinished) => {
        isAnswered ||= status;
        if (unfinished.length) return;
        if (isAnswered) resolve(events);
        else reject(new Failure('SilentRelayError', 'The relay does not answer'));
      },
    });
  });
}

/** Asks the relay itself, also for an event that has been seen here. Fails when it does not answer. */
export function isOnRelay(connect: Connect, id: string, relay: string): Promise<boolean> {
  return new Promise((resolve, reject) => {
    let isThere = false;
    connect.addSubscriptions({ [relay]: [{ ids: [id] }] }, () => {}, {
      timeCallBack: () => {
        isThere = true;
      },
      eoseCallBack: ({ status }) => {
        if (isThere || status) resolve(isThere);
        else reject(new Failure('SilentRelayError', 'The relay does not answer'));
      },
    });
  });
}
