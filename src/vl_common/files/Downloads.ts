const MOST_AT_A_TIME = 4;
/** In milliseconds. A download that takes longer lets the next one begin. */
const SLOW = 10_000;

type Download = (signal: AbortSignal) => Promise<Blob>;

/**
 * Decides what is downloaded next: what was wanted last, since that is on the screen now. What nobody wants any more ends
 * at once, so that all of a slow network is there for the rest.
 */
export class Downloads {
  /** By name, also those that have begun. The newest come last. */
  private readonly wishes = new Map<string, Wish>();
  private running = 0;

  /**
   * Returns one file to all who want it under this name. `wanted` is aborted when it isn't wanted any more. Fails with an
   * `AbortError` when nobody else wants it then.
   */
  fetch(name: string, download: Download, wanted: AbortSignal): Promise<Blob> {
    const wish = this.wishes.get(name) ?? new Wish(download);
    this.wishes.set(name, wish);
    this.hurry(name);
    wish.signals.push(wanted);
    const leave = () => {
      if (wish.signals.every(({ aborted }) => aborted)) this.end(name, wish);
    };
    wanted.addEventListener('abort', leave, { signal: wish.ending.signal });
    if (wanted.aborted) leave();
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
    const waiting = [...this.wishes].filter(([, { hasBegun }]) => !hasBegun).reverse();
    for (const [name, wish] of waiting.slice(0, MOST_AT_A_TIME - this.running))
      void this.run(name, wish);
  }

  private async run(name: string, wish: Wish): Promise<void> {
    this.running++;
    let hasTurn = true;
    const endTurn = () => {
      if (hasTurn) this.running--;
      hasTurn = false;
      this.beginNewest();
    };
    const timer = setTimeout(endTurn, SLOW);
    await wish.begin();
    clearTimeout(timer);
    this.end(name, wish);
    endTurn();
  }

  private end(name: string, wish: Wish): void {
    if (this.wishes.get(name) === wish) this.wishes.delete(name);
    wish.ending.abort();
  }
}

class Wish {
  /** One for each who wants the file. */
  readonly signals: AbortSignal[] = [];
  readonly ending = new AbortController();
  readonly file: Promise<Blob>;
  hasBegun = false;
  private keep: (file: Promise<Blob>) => void = () => {};

  constructor(private readonly download: Download) {
    this.file = new Promise((keep, fail) => {
      this.keep = keep;
      const { signal } = this.ending;
      signal.addEventListener('abort', () => fail(signal.reason)); // nothing happens when the file is here
    });
  }

  /** Resolves when the download has ended. Only `file` tells how. */
  async begin(): Promise<void> {
    this.hasBegun = true;
    const file = this.download(this.ending.signal);
    this.keep(file);
    await file.catch(() => {});
  }
}
