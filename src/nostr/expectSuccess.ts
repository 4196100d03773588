import { failureOf } from './failureOf.ts';
import type { OKEvent } from './OKEvent.ts';

/** Fails with the reason when the event was refused, or nobody has answered. */
export function expectSuccess(result: Omit<OKEvent, 'eventId'>): void {
  if (!result.status) throw failureOf(result);
}
