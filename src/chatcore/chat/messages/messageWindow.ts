import { currentUnixTimestampSeconds } from '../../../nostr/currentUnixTimestampSeconds.ts';
import type { SqlValue } from '../../../platform/SqlStore.ts';
import type { MessageType } from './MessageType.ts';
import { inOrder } from './messageOrder.ts';

/** A chat: a group, or the other one of two people. */
export type ChatPlace = { readonly groupId: string } | { readonly receiver: string };

/** Which messages are wanted. A condition that is missing or empty does not count. Expired messages never come. */
export interface MessageWindow {
  groupId?: string;
  /** The other one of two people. */
  receiver?: string;
  messageTypes?: readonly MessageType[];
  /** In seconds: only messages before `until` and after `since`. With `since` the oldest come first, else the newest. */
  until?: number;
  since?: number;
  /** A page ends with a whole second, and may be longer for it: the next one starts at its last message's time. */
  limit?: number;
}

/** The SQL after the table's name, and its parameters. */
export function clausesFor(window: MessageWindow, me: string): [string, SqlValue[]] {
  const { groupId, receiver, messageTypes = [], until, since, limit } = window;
  const parameters: SqlValue[] = [];
  const value = (parameter: SqlValue) => `?${parameters.push(parameter)}`;

  // Messages whose time is over are left out.
  const conditions = [
    `ifnull(expiration, 0) NOT BETWEEN 1 AND ${value(currentUnixTimestampSeconds())}`,
  ];
  if (groupId) conditions.push(`groupId = ${value(groupId)}`);
  if (messageTypes.length) conditions.push(`type IN (${messageTypes.map(value)})`);
  if (until !== undefined) conditions.push(`createTime < ${value(until)}`);
  if (since !== undefined) conditions.push(`createTime > ${value(since)}`);

  // Each direction is read along its index; an OR would sort the whole chat.
  const sent = (from: string, to: string) => `sender = ${value(from)} AND receiver = ${value(to)}`;
  const directions = receiver ? [sent(me, receiver)] : ['TRUE'];
  if (receiver && receiver !== me) directions.push(sent(receiver, me));
  const where = () => directions.map((one) => `WHERE ${[one, ...conditions].join(' AND ')}`);

  const isUpwards = since !== undefined;
  const order = isUpwards ? 'ASC' : 'DESC';
  if (limit !== undefined) {
    const times = where().map((one) => `SELECT createTime FROM MessageDBISAR ${one}`);
    const place = `ORDER BY createTime ${order} LIMIT 1 OFFSET ${value(limit - 1)}`;
    const lastTime = `(${times.join(' UNION ALL ')} ${place})`;
    conditions.push(
      isUpwards
        ? `createTime <= ifnull(${lastTime}, 9e999)`
        : `createTime >= ifnull(${lastTime}, -9e999)`,
    );
  }
  const all = where().map((one) => `SELECT id FROM MessageDBISAR ${one}`);
  return [`WHERE id IN (${all.join(' UNION ALL ')}) ORDER BY ${inOrder(order)}`, parameters];
}
