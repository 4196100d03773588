import { Failure } from '../../../platform/Failure.ts';

const NAME = 'LateChangeError';

/** The failure of a change that a relay has not answered: it is kept, and goes out later by itself. */
export function lateChange(): Failure {
  return new Failure(NAME, 'The relay does not answer');
}

export function isLateChange(error: unknown): boolean {
  return error instanceof Error && error.name === NAME;
}
