import { currentUnixTimestampSeconds } from '../../../nostr/currentUnixTimestampSeconds.ts';

/** By how much somebody's clock may be wrong, in seconds. */
export const LARGEST_CLOCK_FAULT = 2 * 3600;

/** What comes from further ahead is of this moment: it would stay below all that follows, for years perhaps. */
export function believableTime(createdAt: number): number {
  const now = currentUnixTimestampSeconds();
  return createdAt > now + LARGEST_CLOCK_FAULT ? now : createdAt;
}
