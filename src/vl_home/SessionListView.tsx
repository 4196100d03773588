import { type ReactNode, type UIEvent, useEffect, useMemo, useState } from 'react';
import type { ChatCoreManager } from '../chatcore/ChatCoreManager.ts';
import { whenIdle } from '../platform/whenIdle.ts';
import type { ChatSessionModelISAR } from '../vl_common/hub/ChatSessionModelISAR.ts';
import { useApp } from '../vl_common/VLApp.ts';
import { SessionActions } from './SessionActions.ts';
import { SessionListItemWidget } from './SessionListItemWidget.tsx';
import styles from './SessionListView.module.css';
import { useLastingFocus } from './useLastingFocus.ts';

/** How many rows more than are visible are drawn above and below. */
const SPARE = 10;
/** Rows come a few at a time, so that no frame has to draw many. */
const STEP = 3;
/** In pixels, with the smallest text. */
const LOWEST_ROW = 70;

interface SessionListViewProps {
  label: string;
  sessions: readonly ChatSessionModelISAR[];
  /** Missing while the circle opens. */
  core?: ChatCoreManager;
  /** After the last row. */
  footer?: ReactNode;
}

/** Any number of chats: only rows near the screen exist. All are equally high, so each has its place. */
export function SessionListView({ label, sessions, core, footer }: SessionListViewProps) {
  const app = useApp();
  const actions = useMemo(() => core && new SessionActions(app, core), [app, core]);
  const lastingFocus = useLastingFocus(sessions.length);
  const [range, setRange] = useState({ start: 0, end: Math.ceil(innerHeight / LOWEST_ROW) });

  useEffect(() => {
    // The first frame has what is visible, and the next ones the rest.
    const addSpare = () => setRange(({ start, end }) => ({ start, end: Math.max(end, 2 * SPARE) }));
    return whenIdle(addSpare);
  }, []);

  function showRange({ currentTarget: scroller }: UIEvent<HTMLElement>) {
    const rowHeight = (scroller.firstElementChild?.clientHeight ?? 0) / sessions.length;
    if (!rowHeight) return;
    const start = Math.floor(scroller.scrollTop / rowHeight / STEP) * STEP - SPARE;
    const end = start + Math.ceil(scroller.clientHeight / rowHeight) + STEP + 2 * SPARE;
    if (start !== range.start || end !== range.end) setRange({ start, end });
  }

  const start = Math.max(0, range.start);
  return (
    <div className={styles.scroller} onScroll={showRange}>
      <ul
        className={styles.list}
        aria-label={label}
        {...lastingFocus}
        style={{ height: `calc(${sessions.length} * var(--row-height))` }}
      >
        {sessions.slice(start, range.end).map((session, index) => (
          <li
            key={session.chatId}
            className={styles.item}
            style={{ top: `calc(${start + index} * var(--row-height))` }}
            aria-setsize={sessions.length}
            aria-posinset={start + index + 1}
          >
            <SessionListItemWidget session={session} actions={actions} />
          </li>
        ))}
      </ul>
      {footer}
    </div>
  );
}
