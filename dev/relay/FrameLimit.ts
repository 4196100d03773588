const MINUTE = 60_000;

/** Counts what each address sends. Every frame uses its share of a minute, which is free again after that time. */
export class FrameLimit {
  /** By address: until when its frames have used the time. */
  private readonly usedUntil = new Map<string, number>();

  constructor(private readonly perMinute: number) {}

  /** Returns whether the address can send one more frame. */
  take(address: string): boolean {
    const now = performance.now();
    const until = Math.max(now, this.usedUntil.get(address) ?? 0) + MINUTE / this.perMinute;
    if (until > now + MINUTE) return false;
    this.usedUntil.set(address, until);
    return true;
  }
}
