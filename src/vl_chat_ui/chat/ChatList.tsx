import { type Ref, useEffect, useImperativeHandle, useMemo, useRef, useState } from 'react';
import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { KnProgressIndicator } from '../../vl_common/component/KnProgressIndicator.tsx';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { dayFormat } from '../../vl_common/utils/dayFormat.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useLocalized } from '../../vl_common/utils/useText.ts';
import { blocksOf } from './blocksOf.ts';
import { ChatBlock } from './ChatBlock.tsx';
import styles from './ChatList.module.css';
import type { ChatUIConfig } from './ChatUIConfig.ts';
import { calculateChatMessages } from './calculateChatMessages.ts';
import { useAnchor } from './useAnchor.ts';
import { useFewAtATime } from './useFewAtATime.ts';
import { useHeldRow } from './useHeldRow.ts';
import { type OnScreenProps, useOnScreen } from './useOnScreen.ts';
import { type PagesProps, usePages } from './usePages.ts';
import { type PlaceProps, usePlace } from './usePlace.ts';

/** In milliseconds: a page that takes longer gets a loading sign. */
const PATIENCE = 200;

export interface ChatListState {
  /** Scrolls one of the `messages` to the middle of the screen and highlights it. */
  scrollToMessage(id: string): void;
  scrollToNewestMessage(): void;
  /** Keeps one of the `messages` on the screen while the keyboard opens. */
  holdMessage(id: string): void;
}

export interface ChatListProps extends PagesProps, PlaceProps, OnScreenProps {
  showAuthorNames: boolean;
  uiConfig: ChatUIConfig;
}

/** The rows of a conversation. What people read stays where it is when rows around it come, go or change their size. */
export function ChatList({ ref, ...props }: ChatListProps & { ref: Ref<ChatListState> }) {
  const { messages, showAuthorNames, uiConfig } = props;
  const scroller = useRef<HTMLDivElement>(null);
  const { isLoadingOlder$, isNearOldest, loadWhatIsNear } = usePages(scroller, props);
  useAnchor(scroller);
  const { hold: holdMessage, release, releaseWhenGone } = useHeldRow(scroller);
  const { onScroll, findTarget, scrollToMessage, scrollToNewestMessage } = usePlace(
    scroller,
    props,
    release,
  );
  useOnScreen(scroller, props);
  useImperativeHandle(ref, () => ({ scrollToMessage, scrollToNewestMessage, holdMessage }));

  const items = useMemo(
    () => calculateChatMessages(messages, showAuthorNames),
    [messages, showAuthorNames],
  );
  const { localeNotifier, text } = useLocalized();
  const locale = useNotifier(localeNotifier);
  const days = dayFormat(locale);
  const drawn = useFewAtATime(items, isNearOldest.current, findTarget()?.id);
  return (
    <div
      ref={scroller}
      className={styles.scroller}
      onScroll={() => {
        onScroll();
        releaseWhenGone();
        loadWhatIsNear();
      }}
    >
      <div>
        <div className={styles.loading}>
          <Spinner isLoading$={isLoadingOlder$} />
        </div>
        {blocksOf(drawn).map(([span, block]) => (
          <ChatBlock key={span} items={block} days={days} text={text} uiConfig={uiConfig} />
        ))}
      </div>
    </div>
  );
}

/** Appears late: most pages are loaded before that, and to draw the sign each time would slow down scrolling. */
function Spinner({ isLoading$ }: { isLoading$: ValueNotifier<boolean> }) {
  const [isShown, setShown] = useState(false);
  useEffect(() => {
    let timer = 0;
    const stop = isLoading$.subscribe(() => {
      clearTimeout(timer);
      if (isLoading$.value) timer = window.setTimeout(setShown, PATIENCE, true);
      else setShown(false);
    });
    return () => {
      clearTimeout(timer);
      stop();
    };
  }, [isLoading$]);
  return isShown && <KnProgressIndicator.circular size={Adapt.px(24)} />;
}
