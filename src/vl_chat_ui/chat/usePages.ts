import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react';
import type { UIMessage } from '../models/UIMessage.ts';

export interface PagesProps {
  /** Newest first. A new array for each change; messages that did not change stay the same objects. */
  messages: readonly UIMessage[];
  /** False while newer messages than these are stored. */
  atNewestMessage: boolean;
  noMoreOlderMessages: boolean;
  /** Until the promise resolves nothing more is asked for. */
  onLoadOlder: () => Promise<void>;
  onLoadNewer: () => Promise<void>;
}

/** Asks for more messages a screen before the reader comes to the last one. */
export function usePages(scroller: RefObject<HTMLElement | null>, props: PagesProps) {
  const { messages, atNewestMessage, noMoreOlderMessages, onLoadOlder, onLoadNewer } = props;
  const [isLoadingOlder, setLoadingOlder] = useState(false);
  const isLoading = useRef({ older: false, newer: false });

  async function load(end: 'older' | 'newer', onLoad: () => Promise<void>) {
    if (isLoading.current[end]) return;
    isLoading.current[end] = true;
    if (end === 'older') setLoadingOlder(true);
    await onLoad().catch(console.error);
    isLoading.current[end] = false;
    if (end === 'older') setLoadingOlder(false);
  }

  function loadWhatIsNear() {
    if (!scroller.current || messages.length === 0) return;
    const { scrollTop, scrollHeight, clientHeight } = scroller.current;
    const toNewest = -scrollTop;
    const toOldest = scrollHeight - clientHeight - toNewest;
    if (!noMoreOlderMessages && toOldest < clientHeight) void load('older', onLoadOlder);
    if (!atNewestMessage && toNewest < clientHeight) void load('newer', onLoadNewer);
  }

  const onMessages = useEffectEvent(loadWhatIsNear);
  // A page may not fill the screen.
  useEffect(() => onMessages(), [messages]);
  return { isLoadingOlder, loadWhatIsNear };
}
