import { type ReactNode, useLayoutEffect, useMemo, useState } from 'react';
import { Chat, type ChatHintParam } from '../../vl_chat_ui/chat/Chat.tsx';
import { KnAppBar } from '../../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../../vl_common/component/page/KnScaffold.tsx';
import { hasMouse } from '../../vl_common/utils/hasMouse.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import type { ChatGeneralHandler } from '../handler/ChatGeneralHandler.ts';
import { ChatHighlightMessageWidget } from './ChatHighlightMessageWidget.tsx';
import { ChatTitle } from './ChatTitle.tsx';
import { chatUIConfig } from './chatUIConfig.tsx';
import { MentionUserList } from './MentionUserList.tsx';
import { ReplyMessageWidget } from './ReplyMessageWidget.tsx';

interface CommonChatWidgetProps {
  chat: ChatGeneralHandler;
  bottomHintParam?: ChatHintParam | undefined;
  statusText?: string | undefined;
  onStatusTap?: (() => void) | undefined;
  /** At the end of the bar. */
  actions?: ReactNode;
}

/** What every conversation looks like. */
export function CommonChatWidget(props: CommonChatWidgetProps) {
  const { chat, bottomHintParam, statusText, onStatusTap, actions } = props;
  const { core, dataController, isSelfChat, otherUser } = chat;
  const { messages, hasMoreNewMessage, hasMoreOldMessage } = useNotifier(dataController.loaded);
  const [fixed] = useState(() => fixedParts(chat));
  const bar = useMemo(
    () => <KnAppBar title={<ChatTitle chat={chat} />} actions={actions} />,
    [chat, actions],
  );
  useLayoutEffect(() => {
    if (chat.isForWriting || hasMouse()) chat.chatState?.inputFocus();
  }, [chat]);
  // People nearby take nothing but texts.
  const files = core.circle.hasRelay && {
    inputMoreItems: chat.inputMore.inputMoreItems,
    onContentInserted: chat.inputMore.pastePressHandler,
    onFilesDropped: chat.inputMore.dropHandler,
    voiceRecorder: chat.voice.recorder,
  };
  return (
    <KnScaffold appBar={bar} ignoreSafeArea>
      <Chat
        ref={(state) => {
          chat.chatState = state;
          return () => {
            if (chat.chatState === state) chat.chatState = null; // it may have another page by then
          };
        }}
        messages={messages}
        showAuthorNames={!isSelfChat && !otherUser}
        anchorMsgId={chat.anchorMsgId}
        atNewestMessage={!hasMoreNewMessage}
        noMoreOlderMessages={!hasMoreOldMessage}
        onLoadOlder={() => dataController.loadMoreMessage()}
        onLoadNewer={() => dataController.loadMoreMessage({ isLoadOlderData: false })}
        onScrolledAwayChanged={(isAway) => dataController.readerMoved(isAway)}
        bottomHintParam={bottomHintParam}
        statusText={statusText}
        onStatusTap={onStatusTap}
        inputText$={chat.inputController}
        onSendPressed={chat.sendText}
        {...files}
        {...fixed}
      />
    </KnScaffold>
  );
}

/** What stays the same for the whole conversation. Made anew, it would be drawn anew with each page of messages. */
function fixedParts(chat: ChatGeneralHandler) {
  return {
    uiConfig: chatUIConfig(chat),
    onInputFocusGained() {
      // People see what they answer while they write. What they send scrolls down by itself.
      if (!chat.replyHandler.repliedMessage.value) void chat.scrollToNewestMessage();
    },
    onMessagesSeen: chat.highlightMessageHandler.sees,
    highlightMessageWidget: <ChatHighlightMessageWidget chat={chat} />,
    mentionListWidget: <MentionUserList mentionHandler={chat.mentionHandler} />,
    replyWidget: <ReplyMessageWidget chat={chat} />,
  };
}
