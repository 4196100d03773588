import { currentUnixTimestampSeconds } from '../../../nostr/currentUnixTimestampSeconds.ts';

/**
 * For marks, in seconds. The clock of a sender, or of this device, may have been ahead: with a mark in the future, no
 * new event would be asked for.
 */
export function notInFuture(time: number): number {
  return Math.min(time, currentUnixTimestampSeconds());
}
