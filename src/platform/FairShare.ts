/** In milliseconds. */
const PERIOD = 60_000;

/** Counts what each of those brings who could bring too much: none of them can keep the others from being heard. */
export class FairShare {
  private readonly counts = new Map<string, number>();
  private beginning = performance.now();

  constructor(private readonly mostInMinute: number) {}

  /** Returns whether `name` may bring one more. */
  take(name: string): boolean {
    const now = performance.now();
    if (now - this.beginning >= PERIOD) {
      this.counts.clear();
      this.beginning = now;
    }
    const count = (this.counts.get(name) ?? 0) + 1;
    this.counts.set(name, count);
    return count <= this.mostInMinute;
  }
}
