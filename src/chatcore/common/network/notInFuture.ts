import { currentUnixTimestampSeconds } from '../../../nostr/currentUnixTimestampSeconds.ts';

/** For marks, in seconds. A sender's clock may be ahead, and so may this device's have been: nothing would come then. */
export function notInFuture(time: number): number {
  return Math.min(time, currentUnixTimestampSeconds());
}
