import type { Event } from '../../../nostr/Event.ts';
import type { Filter } from '../../../nostr/Filter.ts';
import { Failure } from '../../../platform/Failure.ts';
import type { Connect } from './Connect.ts';

/** Returns the events that the circle's relays have at the moment. Fails if none of them sends all it has. */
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

/** Returns whether the relay has the event, also if this device knows it. Fails if the relay does not answer. */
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
