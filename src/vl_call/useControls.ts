import { useEffect, useState } from 'react';
import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import type { Call } from './Call.ts';
import { useIsInterrupted } from './useCallStatus.ts';

/** In milliseconds. After this time the buttons leave the whole screen to the picture. */
const PATIENCE = 5000;

/**
 * Whether the buttons around a picture are there. A tap on the picture shows and hides them, and people with a mouse look
 * for them by moving it.
 */
export function useControls(call: Call) {
  const [areWanted, setWanted] = useState(true);
  const isConnected = useNotifier(call.state) === 'connected';
  const isInterrupted = useIsInterrupted(call);
  const canHide = isConnected && !isInterrupted && call.needs.media === 'video';

  useEffect(() => {
    if (!areWanted || !canHide) return;
    const timer = setTimeout(() => setWanted(false), PATIENCE);
    return () => clearTimeout(timer);
  }, [areWanted, canHide]);

  return {
    areShown: areWanted || !canHide,
    toggle: () => setWanted(!canHide || !areWanted),
    show: () => setWanted(true),
  };
}
