import { type RefObject, useLayoutEffect, useRef } from 'react';
import type { UIMessage } from '../models/UIMessage.ts';

/** In pixels. If people are no further from the newest message, the list shows the next one when it comes. */
const NEAR = 100;

export interface PlaceProps {
  messages: readonly UIMessage[];
  atNewestMessage: boolean;
  /** The chat opens at this message instead of the newest one. */
  anchorMsgId?: string;
  /** Is called when people leave the newest messages, where a chat opens, and when they are back. */
  onScrolledAwayChanged?: (isAway: boolean) => void;
}

/**
 * Moves the list to a message or to its newest end. The scroller is reversed: at the newest end `scrollTop` is zero, and
 * the list moves with new messages. Anywhere else the browser or `useAnchor` keep what is on the screen in its place.
 * `onMove` is called before each move.
 */
export function usePlace(
  scroller: RefObject<HTMLElement | null>,
  props: PlaceProps,
  onMove: () => void,
) {
  const { messages, atNewestMessage, anchorMsgId, onScrolledAwayChanged } = props;
  const newest = messages[0];
  const target = useRef(anchorMsgId);
  /** How far it is to the newest message. To ask the browser for it while rows are drawn would cost a layout. */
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

  /** Moves the list a pixel away from its end while newer messages are still to be loaded: it would move with them. */
  function holdOn() {
    if (!atNewestMessage && toNewest.current === 0) scrollTo(-1);
  }

  function scrollTo(top: number) {
    onMove();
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
    onMove();
    bringToTheMiddle(row, scroller.current);
    notePlace();
    flash(row);
    takeFocus(row);
  }

  useLayoutEffect(() => {
    goToTarget();
    // If the message is not among the loaded ones, the list does not wait for it.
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

/** Whoever came with the keyboard or a screen reader goes on here. A finger leaves the focus in the field. */
function takeFocus(row: Element): void {
  const { activeElement: button } = document;
  if (!(button instanceof HTMLButtonElement)) return;
  const focusVisible = button.matches(':focus-visible');
  row.querySelector<HTMLElement>('[tabindex="0"]')?.focus({ preventScroll: true, focusVisible });
}

function flash(row: Element): void {
  const backgroundColor = ['transparent', 'var(--flash)', 'var(--flash)', 'transparent'];
  row.animate({ backgroundColor, offset: [0, 0.2, 0.4, 1] }, { duration: 1500, easing: 'ease-in' });
}
