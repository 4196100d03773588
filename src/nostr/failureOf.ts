import { Failure } from '../platform/Failure.ts';
import type { OKEvent } from './OKEvent.ts';

/** For whoever needs a success. People are told what a relay has said; all else is not meant for them. */
export function failureOf({ message, isRefusal, isUnanswered }: OKEvent): Error {
  if (isUnanswered) return new Failure('SilentRelayError', message);
  return isRefusal && message ? new Failure('RefusedByRelayError', message) : new Error(message);
}
