/** A private text on its way to one phone. */
export interface StoredMessage {
  readonly id: string;
  readonly recipientID: string;
  readonly content: string;
  /** In milliseconds. */
  readonly timestamp: number;
  /** Whom it was written for: somebody else may take the same name. Nothing while nobody knows the keys. */
  readonly keys?: string | undefined;
}

/** Keeps private texts while those they are for are out of reach. To each phone they go in their order. */
export class StoreAndForward {
  private readonly queues = new Map<string, StoredMessage[]>();
  private readonly busy = new Set<string>();

  /** `deliver` answers whether a message is done with, sent or not. */
  constructor(private readonly deliver: (message: StoredMessage) => Promise<boolean>) {}

  add(message: StoredMessage): Promise<void> {
    const { recipientID } = message;
    this.queues.set(recipientID, [...(this.queues.get(recipientID) ?? []), message]);
    return this.peerOnline(recipientID);
  }

  /** Delivers what waits, also to somebody who was there all the time: a moment ago they may not have taken it. */
  async peerOnline(peerId: string): Promise<void> {
    if (this.busy.has(peerId)) return;
    this.busy.add(peerId);
    try {
      for (let [next] = this.waitingFor(peerId); next; [next] = this.waitingFor(peerId)) {
        if (!(await this.deliver(next))) return;
        this.queues.set(peerId, this.waitingFor(peerId).slice(1));
      }
      this.queues.delete(peerId);
    } finally {
      this.busy.delete(peerId);
    }
  }

  private waitingFor(peerId: string): readonly StoredMessage[] {
    return this.queues.get(peerId) ?? [];
  }
}
