import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { ChatSessionModelISAR } from './ChatSessionModelISAR.ts';

/** Keeps the rows of the list of chats. A change of a chat without a row does nothing. */
export interface SessionKeeper {
  /** What people see: the pinned chats first, then the others, both with the newest first. Missing until they are read. */
  readonly sessions: ValueNotifier<readonly ChatSessionModelISAR[] | undefined>;
  /** The chats that people have put aside. */
  readonly archivedSessions: ValueNotifier<readonly ChatSessionModelISAR[] | undefined>;
  /** All of them, in any order. */
  sessionList(): Promise<ChatSessionModelISAR[]>;
  getSessionModel(chatId: string): Promise<ChatSessionModelISAR | undefined>;
  /** Changes nothing when the chat has a row. */
  addSession(session: ChatSessionModelISAR): Promise<void>;
  clearUnreadCount(chatId: string): Promise<void>;
  updateDraft(chatId: string, draft: string): Promise<void>;
  /** Empty when the draft answers nothing any more. */
  updateReplyDraft(chatId: string, replyMessageId: string): Promise<void>;
  updatePinStatus(chatId: string, isPinned: boolean): Promise<void>;
  updateArchiveStatus(chatId: string, isArchived: boolean): Promise<void>;
  updateMentionStatus(chatId: string, isMentioned: boolean): Promise<void>;
  /** Deletes the chat with its messages, on this device. */
  deleteSession(chatId: string): Promise<void>;
  /**
   * Deletes the chats with somebody in which nobody has written. Two people who begin at once have one too many, which
   * would look like the other one. It comes back with the first message there.
   */
  removeEmptyChats(pubKey: string): Promise<void>;
  /** Deletes the messages. The row stays. */
  clearHistory(chatId: string): Promise<void>;
}
