import type { OpenCircle } from '../../circle/OpenCircle.ts';
import { update } from '../../common/database/recordType.ts';
import { MessageDBISAR } from './MessageDBISAR.ts';

/** Marks this message and all below it as read. One that comes late, above them, can be found then. */
export async function markAsRead(
  { database }: OpenCircle,
  { createTime, groupId, sender }: MessageDBISAR,
): Promise<void> {
  const isThere = groupId ? 'groupId = ?' : "groupId = '' AND sender = ?";
  const isBelow = `WHERE ${isThere} AND createTime >= ? AND read = 0`;
  await database.write(
    update(MessageDBISAR, { read: true }, isBelow, [groupId || sender, createTime]),
  );
}
