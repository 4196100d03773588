/** What a frame tells without being read whole. */
interface FrameHead {
  type: string;
  /** For frames that belong to a subscription. */
  subscriptionId: string;
}

export function frameHead(frame: string): FrameHead {
  const [, type = '', subscriptionId = ''] =
    /^\s*\[\s*"(\w+)"\s*(?:,\s*"([^"\\]*)")?/.exec(frame) ?? [];
  return { type, subscriptionId };
}

/** Which event a frame seems to bring. Only reading it tells whether that is true. */
export interface EventHead {
  subscriptionId: string;
  id: string;
  createdAt: number;
}

// Inside of a text quotes are escaped: only a field's name has one on both sides, and a colon after it.
const ID = /"id"\s*:\s*"([0-9a-f]{64})"/;
const CREATED_AT = /"created_at"\s*:\s*(\d+)/;

export function eventHead(frame: string, subscriptionId: string): EventHead | undefined {
  const id = ID.exec(frame)?.[1];
  const createdAt = CREATED_AT.exec(frame)?.[1];
  return id && createdAt ? { subscriptionId, id, createdAt: Number(createdAt) } : undefined;
}
