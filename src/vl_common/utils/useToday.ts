import { useSyncExternalStore } from 'react';
import { whenSeenAgain } from '../../platform/whenHidden.ts';

/** Returns today's date. The component is drawn again for people who return on another day: "18:00" was yesterday. */
export function useToday(): string {
  return useSyncExternalStore(whenBack, today);
}

/** On a laptop that was locked overnight, the page was never hidden. */
function whenBack(run: () => void): () => void {
  const stop = whenSeenAgain(run);
  addEventListener('focus', run);
  return () => {
    stop();
    removeEventListener('focus', run);
  };
}

function today(): string {
  return new Date().toDateString();
}
