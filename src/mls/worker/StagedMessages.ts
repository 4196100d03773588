import { utf8ToBytes } from '@noble/hashes/utils.js';
import { currentUnixTimestampSeconds } from '../../nostr/currentUnixTimestampSeconds.ts';
import type { Event } from '../../nostr/Event.ts';
import type { OpenDatabase } from '../../platform/OpenDatabase.ts';
import type { Table, Write } from '../../platform/SqlStore.ts';

/** The parts of a group's event that are needed to read it. */
export type GroupEvent = Pick<Event, 'id' | 'pubkey' | 'createdAt' | 'content'>;

const TABLE = 'StagedMessageDBISAR';

/** The most that is kept for one group. */
const MOST_EVENTS = 1000;
const MOST_BYTES = 4_000_000;

/**
 * Events that may belong to an epoch which this device has not reached yet. Anybody can send rubbish that looks like
 * one. They are stored by the group's name at the relays, so they are still there for the true group after a false one
 * with the same name was deleted.
 */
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
    indexes: [{ columns: ['nostrGroupId'] }],
  };

  constructor(private readonly database: OpenDatabase) {}

  async load(nostrGroupId: string): Promise<GroupEvent[]> {
    const sql = `SELECT * FROM ${TABLE} WHERE nostrGroupId = ? AND createTime > ?`;
    const rows = await this.database.read(sql, [nostrGroupId, oneWeekAgo()]);
    return rows.map((row) => ({
      id: String(row.eventId),
      pubkey: String(row.senderPubkey),
      createdAt: Number(row.createTime),
      content: new TextDecoder().decode(row.messageBytes as Uint8Array),
    }));
  }

  /** Returns the events that there is room for beside `others`, without those that are too old to be kept. */
  choose(events: GroupEvent[], others = { count: 0, bytes: 0 }): GroupEvent[] {
    let { count, bytes } = others;
    const oldest = oneWeekAgo();
    return events.filter(({ content, createdAt }) => {
      const isRoom = count < MOST_EVENTS && bytes + content.length <= MOST_BYTES;
      const fits = isRoom && createdAt > oldest;
      count += Number(fits);
      bytes += fits ? content.length : 0;
      return fits;
    });
  }

  /** Counts the waiting events without reading them: the database knows how long each content is. */
  async size(nostrGroupId: string): Promise<{ count: number; bytes: number }> {
    const sql = `SELECT count(*) AS count, total(length(messageBytes)) AS bytes
      FROM ${TABLE} WHERE nostrGroupId = ?`;
    const [row] = await this.database.read(sql, [nostrGroupId]);
    return { count: Number(row?.count), bytes: Number(row?.bytes) };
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

  /** Deletes the events of all groups that could not be read for a week. They will never be. */
  removeOld(): Write {
    const sql = `DELETE FROM ${TABLE} WHERE createTime <= ?`;
    return { table: TABLE, sql, rows: [[oneWeekAgo()]] };
  }

  removeAll(nostrGroupId: string): Write {
    const sql = `DELETE FROM ${TABLE} WHERE nostrGroupId = ?`;
    return { table: TABLE, sql, rows: [[nostrGroupId]] };
  }
}

function oneWeekAgo(): number {
  return currentUnixTimestampSeconds() - 7 * 86_400;
}
