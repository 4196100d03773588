import { useSyncExternalStore } from 'react';
import { whenSeenAgain } from '../../platform/whenHidden.ts';

/** For what is drawn by today's date: it is drawn again when people return on another day, and "18:00" was yesterday. */
export function useToday(): void {
  useSyncExternalStore(whenBack, today);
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
