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

/** Which event a frame seems to bring. It may be forged: only the worker checks it. */
export interface EventHead {
  subscriptionId: string;
  id: string;
  createdAt: number;
}

// Quotes inside a text are escaped, so these can only match the names of fields.
const ID = /"id"\s*:\s*"([0-9a-f]{64})"/;
const CREATED_AT = /"created_at"\s*:\s*(\d+)/;

export function eventHead(frame: string, subscriptionId: string): EventHead | undefined {
  const id = ID.exec(frame)?.[1];
  const createdAt = CREATED_AT.exec(frame)?.[1];
  return id && createdAt ? { subscriptionId, id, createdAt: Number(createdAt) } : undefined;
}
