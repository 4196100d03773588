import type { MessageDBISAR } from './MessageDBISAR.ts';

/** This app gives each message of the user a second of its own, and others date a few into the same one. */
const MOST_IN_SECOND = 50;
/** How many seconds are remembered, of all chats and people. */
const MOST_SECONDS = 10_000;

/**
 * Finds messages that are too many for their second. Conversations are read in whole seconds: if somebody could date
 * thousands into one, their chat would stand still whenever it is opened.
 */
export class FullSeconds {
  private readonly counts = new Map<string, number>();

  /** Returns whether there is room for this message, and counts it. */
  take({ createTime, groupId, sender }: MessageDBISAR): boolean {
    const second = `${createTime} ${groupId} ${sender}`;
    const count = (this.counts.get(second) ?? 0) + 1;
    this.counts.delete(second);
    this.counts.set(second, count); // the latest come last
    const [oldest = ''] = this.counts.keys();
    if (this.counts.size > MOST_SECONDS) this.counts.delete(oldest);
    return count <= MOST_IN_SECOND;
  }
}
