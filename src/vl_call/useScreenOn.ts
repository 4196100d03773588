import { useEffect } from 'react';

/** Keeps the screen on: a phone that nobody touches would switch it off during a video call. */
export function useScreenOn(isWanted: boolean): void {
  useEffect(() => {
    if (!isWanted) return;
    let lock: Promise<WakeLockSentinel | undefined> | undefined;
    /** Called again when people come back: the browser ends the lock when they leave the app. */
    const hold = () => {
      if (document.visibilityState === 'visible')
        lock = navigator.wakeLock?.request('screen').catch(() => undefined); // the battery may be low
    };
    hold();
    document.addEventListener('visibilitychange', hold);
    return () => {
      document.removeEventListener('visibilitychange', hold);
      void lock?.then((held) => held?.release());
    };
  }, [isWanted]);
}
