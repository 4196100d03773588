import type { Event } from '../../../nostr/Event.ts';
import type { Filter } from '../../../nostr/Filter.ts';
import { Failure } from '../../../platform/Failure.ts';
import { nameOfError } from '../../../platform/nameOfError.ts';
import type { Connect } from './Connect.ts';

/** Returns the events that the circle's relays have at the moment. Fails if none of them sends all it has. */
export function fetchEvents(connect: Connect, filter: Filter, relays?: string[]): Promise<Event[]> {
  return new Promise((resolve, reject) => {
    const events: Event[] = [];
    let isAnswered = false;
    connect.addSubscription([filter], (event) => void events.push(event), {
      relays,
      eoseCallBack: ({ status, message }, _, unfinished) => {
        isAnswered ||= status;
        if (unfinished.length) return;
        if (isAnswered) resolve(events);
        else reject(failure(message));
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
      eoseCallBack: ({ status, message }) => {
        if (isThere || status) resolve(isThere);
        else reject(failure(message));
      },
    });
  });
}

/** Whether a relay has not told what it was asked. Later it may. */
export function isWithoutAnswer(error: unknown): boolean {
  return ['SilentRelayError', 'RefusedQuestionError'].includes(nameOfError(error));
}

/** `words` are what the relay says, if it says anything: people whose relay is busy look for no fault in their network. */
function failure(words: string): Failure {
  return words
    ? new Failure('RefusedQuestionError', words)
    : new Failure('SilentRelayError', 'The relay does not answer');
}
