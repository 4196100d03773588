/** A private text on its way to one phone. */
export interface StoredMessage {
  readonly id: string;
  readonly recipientID: string;
  readonly content: string;
  /** In milliseconds. */
  readonly timestamp: number;
  /** The recipient's keys: another phone may come with the same id. Missing while they are not known. */
  readonly keys?: string | undefined;
}

/** Keeps private texts while their recipients are out of reach. Each phone gets them in their order. */
export class StoreAndForward {
  private readonly queues = new Map<string, StoredMessage[]>();
  private readonly busy = new Set<string>();

  /** `deliver` returns whether a message is done with, sent or not. */
  constructor(private readonly deliver: (message: StoredMessage) => Promise<boolean>) {}

  add(message: StoredMessage): Promise<void> {
    const { recipientID } = message;
    this.queues.set(recipientID, [...(this.queues.get(recipientID) ?? []), message]);
    return this.peerOnline(recipientID);
  }

  /**
   * Delivers the waiting texts to a phone. It may have been near all the time, but not have taken them a moment ago.
   */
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
