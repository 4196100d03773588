import { Failure } from '../../../platform/Failure.ts';
import { nameOfError } from '../../../platform/nameOfError.ts';

const NAME = 'LateChangeError';

/** The failure of a change that a relay has not answered: it is kept, and goes out later by itself. */
export function lateChange(): Failure {
  return new Failure(NAME, 'The relay does not answer');
}

export function isLateChange(error: unknown): boolean {
  return nameOfError(error) === NAME;
}
