/**
 * Knows the calls that wait for a thread. When the thread is gone, they fail with the reason, and so do all later ones.
 */
export class Lifeline {
  private readonly waiting = new Set<(reason: Error) => void>();
  private reason: Error | undefined;

  get isCut(): boolean {
    return this.reason !== undefined;
  }

  cut(reason: Error): void {
    this.reason = reason;
    for (const fail of this.waiting) fail(reason);
  }

  hold<Answer>(call: () => Promise<Answer>): Promise<Answer> {
    return new Promise((resolve, reject) => {
      if (this.reason) throw this.reason;
      this.waiting.add(reject);
      call()
        .then(resolve, reject)
        .finally(() => this.waiting.delete(reject));
    });
  }
}
