const MOST_AT_A_TIME = 4;
/** In milliseconds. A download that takes longer lets the next one begin. */
const SLOW = 10_000;

/**
 * Decides what is downloaded next: what was wanted last, since that is on the screen now. What nobody wants any more when
 * its turn comes is left out.
 */
export class Downloads {
  /** By name, also those that have begun. The newest come last. */
  private readonly wishes = new Map<string, Wish>();
  private running = 0;

  /**
   * Returns one file to all who want it under this name. `wanted` is aborted when it isn't wanted any more. If its download
   * has not begun by then, and nobody else wants it, this fails with an `AbortError`.
   */
  fetch(name: string, download: () => Promise<Blob>, wanted: AbortSignal): Promise<Blob> {
    const wish = this.wishes.get(name) ?? new Wish(download);
    wish.signals.push(wanted);
    this.wishes.set(name, wish);
    this.hurry(name);
    this.beginNewest();
    return wish.file;
  }

  /** What waits under this name comes before the others from now on. */
  hurry(name: string): void {
    const wish = this.wishes.get(name);
    if (!wish) return;
    this.wishes.delete(name);
    this.wishes.set(name, wish);
  }

  private beginNewest(): void {
    for (const [name, wish] of [...this.wishes].reverse()) {
      if (this.running >= MOST_AT_A_TIME) return;
      if (wish.hasBegun) continue;
      if (wish.signals.some(({ aborted }) => !aborted)) void this.run(name, wish);
      else {
        this.wishes.delete(name);
        wish.giveUp(wish.signals[0]?.reason);
      }
    }
  }

  private async run(name: string, wish: Wish): Promise<void> {
    this.running++;
    let hasTurn = true;
    const endTurn = () => {
      if (!hasTurn) return;
      hasTurn = false;
      this.running--;
      this.beginNewest();
    };
    const timer = setTimeout(endTurn, SLOW);
    await wish.begin();
    this.wishes.delete(name);
    clearTimeout(timer);
    endTurn();
  }
}

class Wish {
  readonly signals: AbortSignal[] = [];
  readonly file: Promise<Blob>;
  hasBegun = false;
  giveUp: (reason: unknown) => void = () => {};
  private keep: (file: Promise<Blob>) => void = () => {};

  constructor(private readonly download: () => Promise<Blob>) {
    this.file = new Promise((keep, giveUp) => Object.assign(this, { keep, giveUp }));
  }

  /** Resolves when the download has ended. Only `file` tells how. */
  async begin(): Promise<void> {
    this.hasBegun = true;
    const file = this.download();
    this.keep(file);
    await file.catch(() => {});
  }
}
