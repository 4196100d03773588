import { type RefObject, useLayoutEffect, useRef } from 'react';
import type { UIMessage } from '../models/UIMessage.ts';

/** Whoever is no further from the newest message sees what comes. */
const NEAR = 100;

export interface PlaceProps {
  messages: readonly UIMessage[];
  atNewestMessage: boolean;
  /** The chat opens at this message instead of the newest one. */
  anchorMsgId?: string;
  /** Whether the reader has left the newest messages. They begin there. */
  onScrolledAwayChanged?: (isAway: boolean) => void;
}

/**
 * Where the reader is. The browser keeps the place by itself, or `useAnchor` does: the scroller is reversed, so that its
 * zero is the newest end, and anywhere else they hold on to what is on the screen.
 */
export function usePlace(scroller: RefObject<HTMLElement | null>, props: PlaceProps) {
  const { messages, atNewestMessage, anchorMsgId, onScrolledAwayChanged } = props;
  const newest = messages[0];
  const target = useRef(anchorMsgId);
  /** Asking the browser while rows are being drawn would make it lay them out at once. */
  const toNewest = useRef(0);
  const before = useRef({ newest, atNewestMessage });

  function onScroll() {
    notePlace();
    holdOn();
  }

  function notePlace() {
    if (!scroller.current) return;
    const wasNear = isNear();
    toNewest.current = -scroller.current.scrollTop;
    if (isNear() !== wasNear) onScrolledAwayChanged?.(wasNear);
  }

  function isNear(): boolean {
    return toNewest.current < NEAR;
  }

  /** At its zero the browser would go along with the newer messages that are still to be loaded. */
  function holdOn() {
    if (!atNewestMessage && toNewest.current === 0) scrollTo(-1);
  }

  function scrollTo(top: number) {
    scroller.current?.scrollTo({ top });
    notePlace();
  }

  function scrollToNewestMessage() {
    scrollTo(0);
  }

  function scrollToMessage(id: string) {
    target.current = id;
    goToTarget();
  }

  function findTarget(): UIMessage | undefined {
    const { current: id } = target;
    return id ? messages.find((one) => one.id === id || one.remoteId === id) : undefined;
  }

  function goToTarget() {
    const id = findTarget()?.id;
    const row = id && scroller.current?.querySelector(`[data-id="${CSS.escape(id)}"]`);
    if (!row || !scroller.current) return;
    target.current = undefined;
    bringToTheMiddle(row, scroller.current);
    notePlace();
    flash(row);
  }

  useLayoutEffect(() => {
    goToTarget();
    // A message that does not come with the others is given up.
    if (messages.length > 0 && !findTarget()) target.current = undefined;
    holdOn();
    const isNew = newest?.id !== before.current.newest?.id;
    const isWrittenHere = newest?.isMe && !newest.remoteId;
    if (isNew && atNewestMessage && before.current.atNewestMessage) {
      if (toNewest.current > 0 && (isNear() || isWrittenHere)) scrollToNewestMessage();
    }
    before.current = { newest, atNewestMessage };
  });

  return { onScroll, findTarget, scrollToMessage, scrollToNewestMessage };
}

function bringToTheMiddle(row: Element, scroller: Element): void {
  const { top, height } = row.getBoundingClientRect();
  const view = scroller.getBoundingClientRect();
  const space = Math.max(0, (view.height - height) / 2);
  scroller.scrollBy({ top: top - view.top - space });
}

function flash(row: Element): void {
  const backgroundColor = ['transparent', 'var(--flash)', 'var(--flash)', 'transparent'];
  row.animate({ backgroundColor, offset: [0, 0.2, 0.4, 1] }, { duration: 1500, easing: 'ease-in' });
}
