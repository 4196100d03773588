import { GLOBAL } from '../mesh/globalChat.ts';
import type { MessageDBISAR } from './MessageDBISAR.ts';
import { MessageType } from './MessageType.ts';

/**
 * What decides where a message stands in its chat, the same on all phones. `WritingTimes` gives each message a second that
 * no other one of its author has, so within a second there are different people, who stand in the order of their keys.
 * Notices stand behind them, since each phone has its own. What is left stays as it came: what another app sends several
 * times in a second, and texts to everybody nearby, of whom each hears something else.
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

/** The same for SQL, behind `ORDER BY`. */
export function inOrder(direction: 'ASC' | 'DESC'): string {
  const place = `CASE WHEN groupId = '${GLOBAL}' THEN ''
    WHEN type = '${MessageType.system}' THEN '${LAST}' ELSE sender END`;
  return `createTime ${direction}, ${place} ${direction}, id ${direction}`;
}
