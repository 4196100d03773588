import { useEffect } from 'react';

/** Whoever looks at a picture touches nothing, and the phone would switch its screen off. */
export function useScreenOn(isWanted: boolean): void {
  useEffect(() => {
    if (!isWanted) return;
    let lock: Promise<WakeLockSentinel | undefined> | undefined;
    /** The browser gives it back by itself when people leave the app. */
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
