import { Failure } from '../platform/Failure.ts';
import type { OKEvent } from './OKEvent.ts';
import { refusesDate } from './refusesDate.ts';

/** Returns the error for an event that was not sent. People read only what a relay has said, not our own messages. */
export function failureOf({ message, isRefusal, isUnanswered }: Omit<OKEvent, 'eventId'>): Error {
  if (isUnanswered) return new Failure('SilentRelayError', message);
  if (!isRefusal || !message) return new Error(message);
  return new Failure(refusesDate(message) ? 'WrongClockError' : 'RefusedByRelayError', message);
}
