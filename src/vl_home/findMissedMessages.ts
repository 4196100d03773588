import { MessageDBISAR } from '../chatcore/chat/messages/MessageDBISAR.ts';
import type { OpenCircle } from '../chatcore/circle/OpenCircle.ts';

/** More than can come before the rows that show it are on disk. */
const LAST = 1000;

/**
 * The list of chats is written a moment after the messages. When the app ends in between, these are newer than what the
 * list shows, or have been sent since.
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
