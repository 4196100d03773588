import { currentUnixTimestampSeconds } from '../../nostr/currentUnixTimestampSeconds.ts';

/** By how much somebody's clock may be wrong, in seconds. */
export const LARGEST_CLOCK_FAULT = 2 * 3600;

/** An event from further ahead gets the present time: its message would stay below all later ones, perhaps for years. */
export function believableTime(createdAt: number): number {
  const now = currentUnixTimestampSeconds();
  return createdAt > now + LARGEST_CLOCK_FAULT ? now : createdAt;
}

/**
 * Returns a time that is at most the present one, in seconds. The clock of a sender, or of this device, may have been ahead:
 * if that time said how far everything has been read, no new event would be asked for.
 */
export function notInFuture(time: number): number {
  return Math.min(time, currentUnixTimestampSeconds());
}
