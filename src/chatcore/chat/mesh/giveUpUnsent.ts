import type { OpenCircle } from '../../circle/OpenCircle.ts';
import { update } from '../../common/database/recordType.ts';
import { ChatType, MessageDBISAR, MessageStatus } from '../messages/MessageDBISAR.ts';

/** Marks texts as failed that still waited when the app ended: for whose keys they were written is not stored. */
export async function giveUpUnsent({ database }: OpenCircle): Promise<void> {
  const isUnsent = 'WHERE status = ? AND chatType IN (?, ?)';
  const { meshChannel, meshPrivate } = ChatType;
  const values = [MessageStatus.sending, meshChannel, meshPrivate];
  const changes = { status: MessageStatus.failed };
  await database.write(update(MessageDBISAR, changes, isUnsent, values));
}
