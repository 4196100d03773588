import { inTime } from '../../platform/threads/inTime.ts';
import type { OpenChatOptions } from '../../vl_common/FeatureModules.ts';
import type { ChatSessionModelISAR } from '../../vl_common/hub/ChatSessionModelISAR.ts';
import { isReadOnly } from '../../vl_common/hub/chatKinds.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';
import { ChatGeneralHandler } from '../handler/ChatGeneralHandler.ts';
import { touchedChatIn } from '../handler/TouchedChat.ts';
import { ChatGroupMessagePage } from './ChatGroupMessagePage.tsx';
import { keyOfSession } from './ChatTypeKey.ts';
import { PrivateChatMessagePage } from './PrivateChatMessagePage.tsx';

/** In milliseconds. A page that waits for longer comes without its messages, so that people see an answer to their tap. */
const PATIENCE = 100;

/** Opens conversations. All of them are opened here. */
export const ChatMessagePage = {
  /** A finger touches the row of the chat: its messages are read while it rests there. */
  prepare({ client }: VLApp, session: ChatSessionModelISAR): void {
    const { core } = client.login.state.value;
    if (core) touchedChatIn(core).read(session, client.hub);
  },

  /** Resolves when the conversation is closed. */
  async open(
    app: VLApp,
    session: ChatSessionModelISAR,
    options: OpenChatOptions = {},
  ): Promise<void> {
    const { anchorMsgId, isPushWithReplace = false, isForWriting = false } = options;
    const { core } = app.client.login.state.value;
    if (!core) return;
    const chat = ChatGeneralHandler.open({ app, core, session, anchorMsgId });
    chat.isForWriting = isForWriting;
    core.circle.work.start('Opening a conversation', chat.initializeMessage(options));
    // The page is drawn once, with its messages: an empty one before it would take as long again.
    await inTime(Promise.allSettled([chat.firstMessages]), PATIENCE);
    const { navigator } = app;
    const page = <PageOf key={session.chatId} chat={chat} />;
    await (isPushWithReplace ? navigator.pushReplacement(page) : navigator.pushPage(page));
    chat.dispose();
  },
};

function PageOf({ chat }: { chat: ChatGeneralHandler }) {
  const { core, session } = chat;
  const key = keyOfSession(session);
  if ('groupId' in key && core.circle.hasRelay && !isReadOnly(session, core))
    return <ChatGroupMessagePage chat={chat} groupId={key.groupId} />;
  return <PrivateChatMessagePage chat={chat} />;
}
