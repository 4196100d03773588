import type { ChatCoreManager } from '../chatcore/ChatCoreManager.ts';
import { whenHidden } from '../platform/whenHidden.ts';
import type { ChatSessionModelISAR } from '../vl_common/hub/ChatSessionModelISAR.ts';
import type { LastChats } from '../vl_common/hub/LastChats.ts';
import type { SessionKeeper } from '../vl_common/hub/SessionKeeper.ts';
import { shownChats } from './shownChats.ts';

/** Enough for the highest phone. */
const MOST_ROWS = 15;
/** In milliseconds. The rows are written when they have not changed for this time. */
const REST = 2000;

/**
 * Keeps the first rows of a list for the next start. The first change deletes what is kept, and it is written again
 * when the list rests: so nothing that was deleted meanwhile is shown again. Returns the function that ends it.
 */
export function keepLastChats(
  core: ChatCoreManager,
  { sessions }: Pick<SessionKeeper, 'sessions'>,
  lastChats: LastChats,
): () => void {
  let rows: readonly ChatSessionModelISAR[] | undefined;
  let isKept = true; // by the last start of the app
  let timer: ReturnType<typeof setTimeout> | undefined;

  function look() {
    const newest = sessions.value?.slice(0, MOST_ROWS);
    if (!newest || isSame(newest, rows)) return;
    if (rows && isKept) {
      void lastChats.forget();
      isKept = false;
    }
    rows = newest;
    clearTimeout(timer);
    timer = setTimeout(keep, REST);
  }

  function keep() {
    clearTimeout(timer);
    if (!rows?.length) return;
    void lastChats.keep(shownChats(rows, core));
    isKept = true;
  }

  const stops = [sessions.subscribe(look), whenHidden(keep)];
  look();
  return () => {
    clearTimeout(timer);
    for (const stop of stops) stop();
  };
}

function isSame(
  rows: readonly ChatSessionModelISAR[],
  others: readonly ChatSessionModelISAR[] = [],
): boolean {
  return rows.length === others.length && rows.every((row, i) => row === others[i]);
}
