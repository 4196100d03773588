import { memo, type Ref, useEffect, useImperativeHandle, useLayoutEffect, useRef } from 'react';
import { Message } from '../message/Message.tsx';
import type { UIMessage } from '../models/UIMessage.ts';
import styles from './ChatList.module.css';
import type { ChatUIConfig } from './ChatUIConfig.ts';
import { calculateChatMessages } from './calculateChatMessages.ts';
import { DateHeader } from './DateHeader.tsx';

const NEAR_NEWEST = 100;

export interface ChatListState {
  scrollToMessage(id: string): void;
  scrollToNewestMessage(): void;
}

interface ChatListProps {
  messages: readonly UIMessage[];
  showAuthorNames: boolean;
  anchorMsgId?: string;
  atNewestMessage: boolean;
  noMoreOlderMessages: boolean;
  onLoadOlder: () => Promise<void>;
  onLoadNewer: () => Promise<void>;
  uiConfig: ChatUIConfig;
  ref?: Ref<ChatListState>;
}

/** A conversation whose reader never loses the place, whatever is added, removed or resized around it. */
export function ChatList(props: ChatListProps) {
  const { messages, showAuthorNames, anchorMsgId, uiConfig, ref } = props;
  const { atNewestMessage, noMoreOlderMessages, onLoadOlder, onLoadNewer } = props;
  const items = calculateChatMessages(messages, showAuthorNames);
  const today = new Date().toDateString();
  const scroller = useRef<HTMLDivElement>(null);
  const wanted = useRef(anchorMsgId);
  const isLoading = useRef({ older: false, newer: false });

  function tryToScroll() {
    const row =
      wanted.current &&
      scroller.current?.querySelector(`[data-id="${CSS.escape(wanted.current)}"]`);
    if (!row) return;
    wanted.current = undefined;
    row.scrollIntoView({ block: 'center' });
    row.animate(
      { backgroundColor: ['transparent', 'var(--secondary-container)', 'transparent'] },
      1300,
    );
  }

  useImperativeHandle(ref, () => ({
    scrollToMessage(id) {
      wanted.current = id;
      tryToScroll();
    },
    scrollToNewestMessage: () => scroller.current?.scrollTo({ top: 0 }),
  }));

  async function load(end: 'older' | 'newer', callback: () => Promise<void>) {
    if (isLoading.current[end]) return;
    isLoading.current[end] = true;
    try {
      await callback();
    } finally {
      isLoading.current[end] = false;
    }
  }

  function loadWhatIsNear() {
    if (!scroller.current || messages.length === 0) return;
    const { scrollTop, scrollHeight, clientHeight } = scroller.current;
    const fromNewest = -scrollTop; // negative above the newest end
    const fromOldest = scrollHeight - clientHeight - fromNewest;
    if (!noMoreOlderMessages && fromOldest < clientHeight) void load('older', onLoadOlder);
    if (!atNewestMessage && fromNewest < NEAR_NEWEST) void load('newer', onLoadNewer);
  }

  useLayoutEffect(tryToScroll);
  useEffect(loadWhatIsNear);

  return (
    <div ref={scroller} className={styles.scroller} onScroll={loadWhatIsNear}>
      <div>
        {items.map((item) =>
          item.kind === 'date' ? (
            <DateHeader key={item.id} time={item.time} today={today} />
          ) : (
            <Row
              key={item.id}
              message={item.message}
              showName={item.showName}
              uiConfig={uiConfig}
            />
          ),
        )}
      </div>
    </div>
  );
}

const Row = memo(function Row(props: {
  message: UIMessage;
  showName: boolean;
  uiConfig: ChatUIConfig;
}) {
  const { message, uiConfig } = props;
  return (
    <div data-id={message.id}>
      {message.type === 'system' ? (
        uiConfig.systemMessageBuilder(message)
      ) : (
        <Message {...props} message={message} />
      )}
    </div>
  );
});
