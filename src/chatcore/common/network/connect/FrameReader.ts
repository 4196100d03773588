import type { Message } from '../../../../nostr/Message.ts';
import { trace } from '../../../../nostr/trace.ts';

/** In frames. Small enough for the browser to draw between two batches. */
const MOST_AT_ONCE = 200;
/** The worker reads one batch while the next one is already there. */
const MOST_BATCHES = 2;

interface Unread {
  frame: string;
  resolve(message?: Message): void;
}

/** Has frames read by a worker. Those that come while it is busy go there together. */
export class FrameReader {
  private readonly unread: Unread[] = [];
  private batches = 0;

  constructor(private readonly readFrames: (frames: string[]) => Promise<Message[]>) {}

  get isReading(): boolean {
    return this.batches > 0;
  }

  /** Returns nothing if the worker has failed. */
  read(frame: string): Promise<Message | undefined> {
    return new Promise((resolve) => {
      this.unread.push({ frame, resolve });
      this.readBatch();
    });
  }

  private async readBatch(): Promise<void> {
    if (this.batches === MOST_BATCHES || !this.unread.length) return;
    this.batches++;
    const batch = this.unread.splice(0, MOST_AT_ONCE);
    const messages = await this.readFrames(batch.map(({ frame }) => frame)).catch(() => []);
    for (const [i, { frame, resolve }] of batch.entries()) {
      const message = messages[i];
      if (message?.type === 'refused') trace('dropped', frame, message.message);
      resolve(message);
    }
    this.batches--;
    this.readBatch();
  }
}
