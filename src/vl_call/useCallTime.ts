import { useEffect, useState } from 'react';
import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import { useText } from '../vl_common/utils/useText.ts';
import { minutesAndSeconds } from '../vl_common/utils/VLDateUtils.ts';
import type { Call } from './Call.ts';

/** How long the two have talked, like `03:12`. Nothing before the first second. */
export function useCallTime(call: Call): string | undefined {
  const text = useText();
  const state = useNotifier(call.state);
  const [, redraw] = useState({});

  useEffect(() => {
    if (state === 'ended') return;
    const timer = setInterval(() => redraw({}), 1000);
    return () => clearInterval(timer);
  }, [state]);

  const seconds = Math.round(call.duration / 1000);
  return seconds ? text('vl_common.number', { number: minutesAndSeconds(seconds) }) : undefined;
}
