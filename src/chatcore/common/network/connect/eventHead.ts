/** What tells an event from others, found without reading the whole frame. */
export interface EventHead {
  subscriptionId: string;
  id: string;
  createdAt: number;
}

const START = /^\s*\[\s*"EVENT"\s*,\s*"([^"\\]*)"/;
// Inside of a text quotes are escaped: only a field's name has one on both sides, and a colon after it.
const ID = /"id"\s*:\s*"([0-9a-f]{64})"/;
const CREATED_AT = /"created_at"\s*:\s*(\d+)/;

/** Nothing for other frames, and for the rare ones that write these fields in another way. */
export function eventHead(frame: string): EventHead | undefined {
  const subscriptionId = START.exec(frame)?.[1];
  if (subscriptionId === undefined) return undefined;
  const id = ID.exec(frame)?.[1];
  const createdAt = CREATED_AT.exec(frame)?.[1];
  return id && createdAt ? { subscriptionId, id, createdAt: Number(createdAt) } : undefined;
}
