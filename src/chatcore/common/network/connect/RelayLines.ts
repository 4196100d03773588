import type { RelayLimits } from '../AboutRelays.ts';

/** The open ways to relays. */
export interface RelayLines {
  isOpen(relay: string): boolean;
  /** Returns whether the relay may learn who the user is. Not for an errand: a stranger may have named the relay. */
  mayKnowUser(relay: string): boolean;
  limitsOf(relay: string): RelayLimits;
  /** Returns whether the frame was sent, which needs an open relay. */
  send(relay: string, frame: string): boolean;
}
