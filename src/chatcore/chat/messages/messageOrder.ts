import { GLOBAL } from '../mesh/globalChat.ts';
import type { MessageDBISAR } from './MessageDBISAR.ts';
import { MessageType } from './MessageType.ts';

/**
 * What decides where a message stands in its chat, the same on all phones. `WritingTimes` gives no two messages of one
 * author the same second, so messages of the same second stand in the order of their authors' keys. Notices stand behind
 * them, since each phone has its own. Two cases stay in the order in which they came: several messages that another app has
 * sent in one second, and texts to everybody nearby, of which each phone hears others.
 */
export type PlaceInChat = Pick<MessageDBISAR, 'createTime' | 'groupId' | 'sender' | 'type'>;

const LAST = '~';

/** The oldest first. */
export function comparePlaces(a: PlaceInChat, b: PlaceInChat): number {
  const [one, other] = [placeInSecond(a), placeInSecond(b)];
  return a.createTime - b.createTime || Number(one > other) - Number(one < other);
}

function placeInSecond({ groupId, sender, type }: PlaceInChat): string {
  if (groupId === GLOBAL) return '';
  return type === MessageType.system ? LAST : sender;
}

/** Returns the order of `comparePlaces` in SQL, for what stands behind `ORDER BY`. */
export function inOrder(direction: 'ASC' | 'DESC'): string {
  const place = `CASE WHEN groupId = '${GLOBAL}' THEN ''
    WHEN type = '${MessageType.system}' THEN '${LAST}' ELSE sender END`;
  return `createTime ${direction}, ${place} ${direction}, id ${direction}`;
}
