import type { CallSignal } from '../../chatcore/chat/calls/CallSignal.ts';
import type { MessageDBISAR } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import type { GroupDBISAR } from '../../chatcore/chat/privateGroups/GroupDBISAR.ts';
import type { ChatSessionModelISAR } from './ChatSessionModelISAR.ts';

/** What happens in the chats of the circle. Each function is called once the change is in the database. */
export interface VLChatObserver {
  /** Any new message, whoever wrote it. */
  didReceiveMessageCallback?(message: MessageDBISAR): void;
  /** `replacedId` is the id that the message had before. Mostly it is the same. */
  didChatMessageUpdateCallBack?(message: MessageDBISAR, replacedId: string): void;
  /** Somebody has reacted to the message, or paid for it. */
  didMessageActionsCallBack?(message: MessageDBISAR): void;
  didMessageDeleteCallBack?(messages: MessageDBISAR[]): void;
  /** The messages that were missed have been handled. For other modules: nobody here listens to it yet. */
  didOfflinePrivateMessageFinishCallBack?(): void;
  didCallSignalCallBack?(signal: CallSignal): void;
  /** For other modules: nobody here listens to it yet. */
  didContactUpdatedCallBack?(): void;
  didGroupsUpdatedCallBack?(): void;
  /** Somebody else has ended a group. Its row is still there. */
  didGroupEnd?(group: GroupDBISAR, endedBy: string): void;

  didSessionUpdate?(session: ChatSessionModelISAR): void;
  deleteSessionCallback?(chatIds: string[]): void;
  /** A message names the user. For other modules: nobody here tells it yet. */
  addMentionMessageCallback?(chatId: string, messageId: string): void;
  /** The user has seen the messages that name them. */
  removeMentionMessageCallback?(chatId: string): void;
  removeReactionMessageCallback?(chatId: string): void;
}
