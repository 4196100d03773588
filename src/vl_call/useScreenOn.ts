import { useEffect } from 'react';
import { isHidden, whenSeenAgain } from '../platform/whenHidden.ts';

/** Keeps the screen on: a phone that nobody touches would switch it off during a video call. */
export function useScreenOn(isWanted: boolean): void {
  useEffect(() => {
    if (!isWanted) return;
    let lock: Promise<WakeLockSentinel | undefined> | undefined;
    const hold = () => {
      lock = navigator.wakeLock?.request('screen').catch(() => undefined); // the battery may be low
    };
    if (!isHidden()) hold();
    const leave = whenSeenAgain(hold); // the browser ends the lock when people leave the app
    return () => {
      leave();
      void lock?.then((held) => held?.release());
    };
  }, [isWanted]);
}
