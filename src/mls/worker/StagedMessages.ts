import { utf8ToBytes } from '@noble/hashes/utils.js';
import { currentUnixTimestampSeconds } from '../../nostr/currentUnixTimestampSeconds.ts';
import type { Event } from '../../nostr/Event.ts';
import type { OpenDatabase } from '../../platform/OpenDatabase.ts';
import type { Table, Write } from '../../platform/SqlStore.ts';

/** All that is needed of a group's event to read it. */
export type GroupEvent = Pick<Event, 'id' | 'pubkey' | 'createdAt' | 'content'>;

const TABLE = 'StagedMessageDBISAR';

/** Events that may belong to an epoch which a group has not reached here. Anybody can send rubbish that looks so. */
export class StagedMessages {
  static readonly schema: Table = {
    name: TABLE,
    columns: {
      eventId: 'TEXT PRIMARY KEY',
      nostrGroupId: 'TEXT NOT NULL',
      mlsGroupId: 'TEXT NOT NULL',
      messageBytes: 'BLOB NOT NULL',
      senderPubkey: 'TEXT NOT NULL',
      createTime: 'INTEGER NOT NULL',
    },
    indexes: [{ columns: ['mlsGroupId'] }],
  };

  constructor(private readonly database: OpenDatabase) {}

  async load(groupId: string): Promise<GroupEvent[]> {
    const sql = `SELECT * FROM ${TABLE} WHERE mlsGroupId = ? AND createTime > ?`;
    const rows = await this.database.read(sql, [groupId, oneWeekAgo()]);
    return rows.map((row) => ({
      id: String(row.eventId),
      pubkey: String(row.senderPubkey),
      createdAt: Number(row.createTime),
      content: new TextDecoder().decode(row.messageBytes as Uint8Array),
    }));
  }

  async count(groupId: string): Promise<number> {
    const sql = `SELECT count(*) AS count FROM ${TABLE} WHERE mlsGroupId = ?`;
    const [row] = await this.database.read(sql, [groupId]);
    return Number(row?.count);
  }

  put(groupId: string, nostrGroupId: string, events: GroupEvent[]): Write {
    const columns = Object.keys(StagedMessages.schema.columns);
    const rows = events.map(({ id, pubkey, createdAt, content }) => [
      id,
      nostrGroupId,
      groupId,
      utf8ToBytes(content),
      pubkey,
      createdAt,
    ]);
    const sql = `INSERT OR REPLACE INTO ${TABLE} (${columns}) VALUES (?, ?, ?, ?, ?, ?)`;
    return { table: TABLE, sql, rows };
  }

  /** What nobody could read for a week stays unreadable. */
  removeOld(groupId: string): Write {
    const sql = `DELETE FROM ${TABLE} WHERE mlsGroupId = ? AND createTime <= ?`;
    return { table: TABLE, sql, rows: [[groupId, oneWeekAgo()]] };
  }

  removeAll(groupId: string): Write {
    return { table: TABLE, sql: `DELETE FROM ${TABLE} WHERE mlsGroupId = ?`, rows: [[groupId]] };
  }
}

function oneWeekAgo(): number {
  return currentUnixTimestampSeconds() - 7 * 86_400;
}
