/** In milliseconds. */
const PERIOD = 60_000;
/** Nobody types so much, but some phones pass on what others write. */
const MOST_IN_PERIOD = 100;

/** Counts what each phone nearby brings: none of them can keep the others from being heard, or fill the disk. */
export class FairShare {
  private readonly counts = new Map<string, number>();
  private beginning = performance.now();

  /** Returns whether the phone may bring one more. */
  take(neighbour: string): boolean {
    const now = performance.now();
    if (now - this.beginning >= PERIOD) {
      this.counts.clear();
      this.beginning = now;
    }
    const count = (this.counts.get(neighbour) ?? 0) + 1;
    this.counts.set(neighbour, count);
    return count <= MOST_IN_PERIOD;
  }
}
