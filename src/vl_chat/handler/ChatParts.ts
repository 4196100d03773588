import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import type { UIUser } from '../../vl_chat_ui/models/UIUser.ts';
import type { ChatSessionModelISAR } from '../../vl_common/hub/ChatSessionModelISAR.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';
import type { ChatMessageSender } from './ChatMessageSender.ts';
import type { ChatReplyHandler } from './ChatReplyHandler.ts';
import type { HeldMessages } from './HeldMessages.ts';
import type { MessageDataController } from './MessageDataController.ts';

/** What all handlers of one conversation share. */
export interface ChatParts {
  readonly app: VLApp;
  readonly core: ChatCoreManager;
  readonly session: ChatSessionModelISAR;
  readonly author: UIUser;
  /** The other one of two people. */
  readonly otherUser: string | undefined;
  readonly isSelfChat: boolean;
  readonly dataController: MessageDataController;
  readonly replyHandler: ChatReplyHandler;
  readonly sender: ChatMessageSender;
  readonly held: HeldMessages;
  showFailure(error: unknown): void;
}
