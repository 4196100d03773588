import type { OpenChatOptions } from '../../vl_common/FeatureModules.ts';
import type { ChatSessionModelISAR } from '../../vl_common/hub/ChatSessionModelISAR.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';
import { ChatGeneralHandler } from '../handler/ChatGeneralHandler.ts';
import { keyOfSession } from '../manager/ChatTypeKey.ts';
import { ChatGroupMessagePage } from './ChatGroupMessagePage.tsx';
import { PrivateChatMessagePage } from './PrivateChatMessagePage.tsx';

/** The one door into a conversation. */
export const ChatMessagePage = {
  /** Resolves when the conversation is closed. */
  async open(
    app: VLApp,
    session: ChatSessionModelISAR,
    options: OpenChatOptions = {},
  ): Promise<void> {
    const { anchorMsgId, isPushWithReplace = false, isForWriting = false, shared } = options;
    const { core } = app.client.login.state.value;
    if (!core) return;
    const key = keyOfSession(session);
    const chat = ChatGeneralHandler.open(app, core, session, key, anchorMsgId);
    chat.isForWriting = isForWriting;
    core.circle.work.start('Opening a conversation', chat.initializeMessage(shared));
    const page =
      'groupId' in key && core.circle.hasRelay ? (
        <ChatGroupMessagePage key={session.chatId} chat={chat} groupId={key.groupId} />
      ) : (
        <PrivateChatMessagePage key={session.chatId} chat={chat} />
      );
    const { navigator } = app;
    await (isPushWithReplace ? navigator.pushReplacement(page) : navigator.pushPage(page));
    chat.dispose();
  },
};
