import { UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';
import { SecretSessionDBISAR } from '../../chatcore/chat/contacts/SecretSessionDBISAR.ts';
import { ChatType, MessageDBISAR } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { GroupDBISAR } from '../../chatcore/chat/privateGroups/GroupDBISAR.ts';
import type { Write } from '../../platform/SqlStore.ts';
import { ChatSessionModelISAR } from '../../vl_common/hub/ChatSessionModelISAR.ts';

interface Moved {
  /** The public key of the user. */
  me: string;
  /** SQL that returns the moved rows as records. */
  select: string;
  /** The `id` of the last record before they came. */
  last: number;
}

/** What else has to change when the rows of an older table are moved, by the name of that table. */
export const consequencesOf: Record<string, (moved: Moved) => Write> = {
  userDB: joinLists,
  GroupDB: listGroups,
  MessageDB: listChats,
};

/**
 * Adds the groups and the blocked people of an older record to the newer one of the user. Without that, these groups
 * would look like invitations, and messages of these people would arrive again.
 */
function joinLists({ me, select }: Moved): Write {
  const joined = ['groupsList', 'blockedList'].map((list) => {
    const older = `SELECT ${list} FROM (${select}) WHERE pubKey = ?1`;
    const known = `SELECT value FROM json_each(${UserDBISAR.name}.${list})`;
    const all = `${known}
      UNION ALL SELECT value FROM json_each((${older})) WHERE value NOT IN (${known})`;
    return `${list} = (SELECT json_group_array(value) FROM (${all}))`;
  });
  const sql = `UPDATE ${UserDBISAR.name} SET ${joined} WHERE pubKey = ?1`;
  return { table: UserDBISAR.name, sql, rows: [[me]] };
}

/** Adds a row for each group of the user, also for those in which nobody has written. */
function listGroups({ me, last }: Moved): Write {
  const mine = `SELECT value FROM ${UserDBISAR.name}, json_each(groupsList) WHERE pubKey = ?1`;
  const sql = `INSERT OR IGNORE INTO ${ChatSessionModelISAR.name}
    (chatId, groupId, sender, chatType, createTime, lastActivityTime)
    SELECT privateGroupId, privateGroupId, ?1, ${ChatType.privateGroup},
      updateTime * 1000, updateTime * 1000
    FROM ${GroupDBISAR.name} WHERE id > ?2 AND privateGroupId IN (${mine})`;
  return { table: ChatSessionModelISAR.name, sql, rows: [[me, last]] };
}

/**
 * Adds a row for each chat with messages. The list finds the text for a row without `content`. How many messages were
 * unread is not known: `read` only says whether a message arrived in the open chat.
 */
function listChats({ me, last }: Moved): Write {
  const messages = MessageDBISAR.name;
  // With the plus, SQLite uses the index of the chats, and reads no message.
  const hasCome = '+id > ?2';
  const chatType = `SELECT chatType FROM ${messages} AS one WHERE one.groupId = message.groupId LIMIT 1`;
  const groups = `SELECT groupId AS chatId, groupId, (${chatType}) AS chatType, max(createTime) AS time
    FROM ${messages} AS message WHERE groupId <> '' AND ${hasCome} GROUP BY groupId`;
  const people = `SELECT iif(sender = ?1, receiver, sender), '', ${ChatType.private}, max(createTime)
    FROM ${messages} WHERE receiver <> '' AND ${hasCome} GROUP BY sender, receiver`;
  // Of a secret chat that was closed only the messages may be left.
  const inSecret = `SELECT toPubkey FROM ${SecretSessionDBISAR.name} WHERE sessionId = chatId
    UNION ALL SELECT sender FROM ${messages} AS one
      WHERE one.groupId = chatId AND sender <> ?1 LIMIT 1`;
  const chats = `SELECT chatId, groupId, chatType, max(time) * 1000 AS time,
      CASE chatType WHEN ${ChatType.private} THEN chatId
        WHEN ${ChatType.secretChat} THEN ifnull((${inSecret}), '') ELSE '' END AS other
    FROM (${groups} UNION ALL ${people}) GROUP BY chatId`;
  const sql = `INSERT INTO ${ChatSessionModelISAR.name}
    (chatId, groupId, sender, receiver, chatType, isSingleChat, createTime, lastActivityTime)
    SELECT chatId, groupId, ?1, other, chatType, other <> '', time, time FROM (${chats}) WHERE TRUE
    ON CONFLICT (chatId) DO UPDATE SET content = NULL, createTime = excluded.createTime,
      lastActivityTime = max(lastActivityTime, excluded.lastActivityTime)
      WHERE content IS NULL OR excluded.createTime > createTime`;
  return { table: ChatSessionModelISAR.name, sql, rows: [[me, last]] };
}
