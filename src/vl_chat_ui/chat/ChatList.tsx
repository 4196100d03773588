import { type Ref, useEffect, useImperativeHandle, useMemo, useRef, useState } from 'react';
import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { KnProgressIndicator } from '../../vl_common/component/KnProgressIndicator.tsx';
import { useFewAtATime } from '../../vl_common/component/list/useFewAtATime.ts';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { dayFormat } from '../../vl_common/utils/dayFormat.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useLocalized } from '../../vl_common/utils/useText.ts';
import { blocksOf } from './blocksOf.ts';
import { ChatBlock } from './ChatBlock.tsx';
import styles from './ChatList.module.css';
import type { ChatUIConfig } from './ChatUIConfig.ts';
import { type ChatListItem, calculateChatMessages } from './calculateChatMessages.ts';
import { useAnchor } from './useAnchor.ts';
import { useHeldRow } from './useHeldRow.ts';
import { type OnScreenProps, useOnScreen } from './useOnScreen.ts';
import { type PagesProps, useNextPage, usePages } from './usePages.ts';
import { type PlaceProps, usePlace } from './usePlace.ts';

/** In milliseconds: a page that takes longer gets a loading sign. */
const PATIENCE = 200;

/** As many rows as a slow phone can draw while people scroll, without a delay that they notice. */
const IN_ONE_FRAME = 3;
/** When people are close to the end of what is drawn, where they would have to stop. */
const IN_A_HURRY = 12;
/** When people are led to a message: it and those around it. */
const A_SCREEN = 20;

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
  const target = findTarget()?.id;
  const usual = isNearOldest.current ? IN_A_HURRY : IN_ONE_FRAME;
  const drawn = useFewAtATime(nearestFirst(items, target), target ? A_SCREEN : usual);
  const rows = items.filter(({ id }) => drawn.has(id));
  useNextPage(props, rows.length === items.length, loadWhatIsNear);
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
        {blocksOf(rows).map(([span, block]) => (
          <ChatBlock key={span} items={block} days={days} text={text} uiConfig={uiConfig} />
        ))}
      </div>
    </div>
  );
}

/** Returns the ids of all rows: first those around the target, or else the newest ones. */
function nearestFirst(items: readonly ChatListItem[], target: string | undefined): string[] {
  const ids = items.map(({ id }) => id);
  if (!target) return ids.reverse();
  const place = ids.indexOf(target);
  const distances = new Map(ids.map((id, index) => [id, Math.abs(index - place)]));
  return [...distances].sort(([, a], [, b]) => a - b).map(([id]) => id);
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
