import { MessageDBISAR } from '../chatcore/chat/messages/MessageDBISAR.ts';
import type { OpenCircle } from '../chatcore/circle/OpenCircle.ts';

/** More than can come before the rows that show it are on disk. */
const LAST = 1000;

/**
 * The list of chats is written a moment after the messages. When the app ends in between, these are newer than what the
 * list shows.
 */
export function findMissedMessages({ database, signer }: OpenCircle): Promise<MessageDBISAR[]> {
  const chatId = `CASE WHEN message.groupId <> '' THEN message.groupId
    WHEN message.sender = ? THEN message.receiver ELSE message.sender END`;
  const shown = `SELECT createTime FROM ChatSessionModelISAR WHERE chatId = ${chatId}`;
  const clauses = `AS message WHERE id > (SELECT max(id) FROM MessageDBISAR) - ${LAST}
    AND createTime * 1000 > ifnull((${shown}), 0) ORDER BY id`;
  return database.find(MessageDBISAR, clauses, [signer.publicKey]);
}
