import { type RefObject, useEffect, useRef, useState } from 'react';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { whenIdle } from '../../platform/whenIdle.ts';
import type { UIMessage } from '../models/UIMessage.ts';

export interface PagesProps {
  /** Newest first. A new array for each change; messages that did not change stay the same objects. */
  messages: readonly UIMessage[];
  /** False while newer messages than these are stored. */
  atNewestMessage: boolean;
  noMoreOlderMessages: boolean;
  /** Is not called again until its promise resolves. */
  onLoadOlder: () => Promise<void>;
  onLoadNewer: () => Promise<void>;
}

/** In screens: how far a swipe can move the list before the next page is drawn. */
const AHEAD = 3;
/** In milliseconds: how long a page can wait for a moment without work. */
const PATIENCE = 300;

/** Asks for more messages before the reader comes to the last one. */
export function usePages(scroller: RefObject<HTMLElement | null>, props: PagesProps) {
  const latest = useRef(props);
  const isNearOldest = useRef(false);
  const [isLoadingOlder$] = useState(() => new ValueNotifier(false));
  const [isLoadingNewer$] = useState(() => new ValueNotifier(false));

  useEffect(() => {
    latest.current = props;
  });

  function loadWhatIsNear() {
    const { atNewestMessage, noMoreOlderMessages, onLoadOlder, onLoadNewer } = latest.current;
    if (!scroller.current) return;
    const { scrollTop, scrollHeight, clientHeight } = scroller.current;
    const toNewest = -scrollTop;
    const toOldest = scrollHeight - clientHeight - toNewest;
    isNearOldest.current = toOldest < clientHeight;
    const isOlderDue = !noMoreOlderMessages && toOldest < AHEAD * clientHeight;
    if (isOlderDue) void load(onLoadOlder, isLoadingOlder$);
    if (!atNewestMessage && toNewest < clientHeight) void load(onLoadNewer, isLoadingNewer$);
  }

  async function load(onLoad: () => Promise<void>, isLoading$: ValueNotifier<boolean>) {
    if (isLoading$.value) return;
    isLoading$.value = true;
    await onLoad().catch(console.error);
    isLoading$.value = false;
  }
  return { isLoadingOlder$, isNearOldest, loadWhatIsNear };
}

/** A page may be too short to fill the screen. The next one waits until people see all rows of this one. */
export function useNextPage(
  { messages }: Pick<PagesProps, 'messages'>,
  isDrawn: boolean,
  loadWhatIsNear: () => void,
): void {
  useEffect(() => {
    if (messages.length === 0 || !isDrawn) return;
    let cancel = () => cancelAnimationFrame(frame);
    const frame = requestAnimationFrame(() => {
      cancel = whenIdle(loadWhatIsNear, { timeout: PATIENCE });
    });
    return () => cancel();
  }, [messages, isDrawn]);
}
