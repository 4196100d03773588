import type { OpenCircle } from '../../circle/OpenCircle.ts';
import { MessageDBISAR } from './MessageDBISAR.ts';
import { MessageType } from './MessageType.ts';
import { inOrder } from './messageOrder.ts';
import type { ChatPlace } from './messageWindow.ts';

/** Returns the oldest of the last `count` unread messages. Notices and the user's own messages don't count. */
export async function findFirstUnread(
  { database, signer }: OpenCircle,
  place: ChatPlace,
  count: number,
): Promise<MessageDBISAR | undefined> {
  const isThere = 'groupId' in place ? 'groupId = ?1' : "groupId = '' AND sender = ?1";
  const isUnread = `read = 0 AND sender <> ?2 AND type <> '${MessageType.system}'`;
  const last = `SELECT id, createTime, type, groupId, sender FROM MessageDBISAR
    WHERE ${isThere} AND ${isUnread} ORDER BY ${inOrder('DESC')} LIMIT ?3`;
  const first = `SELECT id FROM (${last}) ORDER BY ${inOrder('ASC')} LIMIT 1`;
  const chat = 'groupId' in place ? place.groupId : place.receiver;
  const parameters = [chat, signer.publicKey, count];
  const [message] = await database.find(MessageDBISAR, `WHERE id = (${first})`, parameters);
  return message;
}
