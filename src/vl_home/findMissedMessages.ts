import { MessageDBISAR } from '../chatcore/chat/messages/MessageDBISAR.ts';
import type { OpenCircle } from '../chatcore/circle/OpenCircle.ts';

/** How many of the newest messages are checked: fewer come before the rows that show them are on disk. */
const LAST = 1000;

/**
 * Returns the messages that are newer than what the list of chats shows, or that have been sent since: the list is
 * written a moment after them, and the app may end in between.
 */
export function findMissedMessages({ database, signer }: OpenCircle): Promise<MessageDBISAR[]> {
  const isItsChat = `chat.chatId = CASE WHEN message.groupId <> '' THEN message.groupId
    WHEN message.sender = ?1 THEN message.receiver ELSE message.sender END`;
  const chat = `FROM ChatSessionModelISAR AS chat WHERE ${isItsChat}`;
  const isShown = `chat.createTime = message.createTime * 1000
    AND chat.contentSender = message.sender AND chat.contentType = message.type`;
  const clauses = `AS message WHERE id > (SELECT max(id) FROM MessageDBISAR) - ${LAST}
    AND (createTime * 1000 > ifnull((SELECT chat.createTime ${chat}), 0)
      OR EXISTS (SELECT 1 ${chat} AND ${isShown} AND chat.contentStatus <> message.status))
    ORDER BY id`;
  return database.find(MessageDBISAR, clauses, [signer.publicKey]);
}
