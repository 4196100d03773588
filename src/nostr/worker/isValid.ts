import { Event } from '../Event.ts';
import { verify } from './secp256k1.ts';

/** Whether the event is what its author has signed. */
export function isValid(event: Event): boolean {
  return (
    String(event.createdAt).length === 10 &&
    event.id === Event.processEventId(event) &&
    verify(event)
  );
}
