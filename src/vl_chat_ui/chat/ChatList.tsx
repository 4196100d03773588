import { memo, type Ref, useImperativeHandle, useMemo, useRef } from 'react';
import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { DrawSafely } from '../../vl_common/component/DrawSafely.tsx';
import { KnProgressIndicator } from '../../vl_common/component/KnProgressIndicator.tsx';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { dayFormat } from '../../vl_common/utils/dayFormat.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useLocalized } from '../../vl_common/utils/useText.ts';
import { Message } from '../message/Message.tsx';
import { UserName } from '../message/UserName.tsx';
import type { UIMessage } from '../models/UIMessage.ts';
import styles from './ChatList.module.css';
import type { ChatUIConfig } from './ChatUIConfig.ts';
import { calculateChatMessages } from './calculateChatMessages.ts';
import { getVerboseDateTimeRepresentation } from './getVerboseDateTimeRepresentation.ts';
import { useFewAtATime } from './useFewAtATime.ts';
import { type OnScreenProps, useOnScreen } from './useOnScreen.ts';
import { type PagesProps, usePages } from './usePages.ts';
import { type PlaceProps, usePlace } from './usePlace.ts';

export interface ChatListState {
  /** Brings the message to the middle and lights it up. Only for one among `messages`. */
  scrollToMessage(id: string): void;
  scrollToNewestMessage(): void;
}

export interface ChatListProps extends PagesProps, PlaceProps, OnScreenProps {
  showAuthorNames: boolean;
  uiConfig: ChatUIConfig;
}

/** A conversation whose reader never loses the place, whatever is added, removed or resized around it. */
export function ChatList({ ref, ...props }: ChatListProps & { ref: Ref<ChatListState> }) {
  const { messages, showAuthorNames, uiConfig } = props;
  const scroller = useRef<HTMLDivElement>(null);
  const { isLoadingOlder$, loadWhatIsNear } = usePages(scroller, props);
  const { onScroll, findTarget, scrollToMessage, scrollToNewestMessage } = usePlace(
    scroller,
    props,
  );
  useOnScreen(scroller, props);
  useImperativeHandle(ref, () => ({ scrollToMessage, scrollToNewestMessage }));

  const items = useMemo(
    () => calculateChatMessages(messages, showAuthorNames),
    [messages, showAuthorNames],
  );
  const { localeNotifier, text } = useLocalized();
  const locale = useNotifier(localeNotifier);
  const days = useMemo(() => dayFormat(locale), [locale]);
  return (
    <div
      ref={scroller}
      className={styles.scroller}
      onScroll={() => {
        onScroll();
        loadWhatIsNear();
      }}
    >
      <div>
        <div className={styles.loading}>
          <Spinner isShown$={isLoadingOlder$} />
        </div>
        {useFewAtATime(items, findTarget()?.id).map((item) =>
          item.kind === 'date' ? (
            <div key={item.id} className={styles.date}>
              {getVerboseDateTimeRepresentation(new Date(item.time), days, text)}
            </div>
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

function Spinner({ isShown$ }: { isShown$: ValueNotifier<boolean> }) {
  return useNotifier(isShown$) && <KnProgressIndicator.circular size={Adapt.px(24)} />;
}

interface RowProps {
  message: UIMessage;
  showName: boolean;
  uiConfig: ChatUIConfig;
}

/** Others write messages: one that cannot be drawn must not take the whole conversation with it. */
const Row = memo(function Row({ message, showName, uiConfig }: RowProps) {
  if (message.type === 'system') {
    return (
      <div data-id={message.id}>
        <DrawSafely>{uiConfig.systemMessageBuilder(message)}</DrawSafely>
      </div>
    );
  }
  return (
    <DrawSafely instead={<div data-id={message.id} />}>
      {/* Not inside the row: it goes when an older page shows that the same person wrote before, and moves nothing. */}
      {showName && <UserName user={message.author} />}
      <Message message={message} uiConfig={uiConfig} />
    </DrawSafely>
  );
});
