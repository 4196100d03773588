import { Failure } from '../../../platform/Failure.ts';
import { nameOfError } from '../../../platform/nameOfError.ts';

const NAME = 'LateChangeError';

/** In milliseconds. Where the relay takes longer, people go on, and the change happens by itself. */
export const LONGEST_CHANGE = 5000;

/** The failure of a change that a relay has not answered: it is kept, and goes out later by itself. */
export function lateChange(): Failure {
  return new Failure(NAME, 'The relay does not answer');
}

export function isLateChange(error: unknown): boolean {
  return nameOfError(error) === NAME;
}
