import type { ValueNotifier } from '../../platform/ValueNotifier.ts';

const MOST_AT_A_TIME = 4;
/** In milliseconds. A download that takes longer lets the next one begin. */
const SLOW = 10_000;

type Download = (signal: AbortSignal) => Promise<Blob>;

/** A place that shows a file. */
export interface Viewer {
  /** Aborted when the file isn't wanted there any more. */
  readonly signal: AbortSignal;
  /** Whether the place is on the screen. Without this it always is. */
  readonly isSeen?: ValueNotifier<boolean> | undefined;
}

/**
 * Decides what is downloaded next: first what is on the screen, and of that what was wanted last. All else gives way to it.
 * What nobody wants any more ends at once.
 */
export class Downloads {
  /** By name, also those that have begun. The newest come last. */
  private readonly wishes = new Map<string, Wish>();
  private turns = 0;

  /** Returns one file to all who want it under this name. Fails with an `AbortError` when nobody wants it any more. */
  fetch(name: string, download: Download, viewer: Viewer): Promise<Blob> {
    const wish = this.wishes.get(name) ?? new Wish(download);
    this.wishes.delete(name);
    this.wishes.set(name, wish);
    wish.viewers.push(viewer);
    const { signal: hasEnded } = wish.ending;
    const leave = () => {
      if (!wish.isWanted) this.end(name, wish);
    };
    viewer.signal.addEventListener('abort', leave, { signal: hasEnded });
    const stopWatching = viewer.isSeen?.subscribe(() => this.beginNext());
    if (stopWatching) hasEnded.addEventListener('abort', stopWatching);
    leave();
    this.beginNext();
    return wish.file;
  }

  private beginNext(): void {
    const wishes = [...this.wishes];
    const waiting = wishes.filter(([, { attempt }]) => !attempt).reverse();
    const next = waiting.find(([, { isSeen }]) => isSeen) ?? waiting[0];
    if (!next) return;
    if (this.turns < MOST_AT_A_TIME) {
      void this.run(...next);
      this.beginNext();
    } else if (next[1].isSeen) {
      const others = wishes.flatMap(([, { attempt, isSeen }]) =>
        attempt && !isSeen ? attempt : [],
      );
      if (!others.some(({ signal }) => signal.aborted)) others[0]?.abort();
    }
  }

  private async run(name: string, wish: Wish): Promise<void> {
    this.turns++;
    let hasTurn = true;
    const endTurn = () => {
      if (hasTurn) this.turns--;
      hasTurn = false;
      this.beginNext();
    };
    const timer = setTimeout(endTurn, SLOW);
    const hasEnded = await wish.run();
    clearTimeout(timer);
    if (hasEnded) this.end(name, wish);
    endTurn();
  }

  private end(name: string, wish: Wish): void {
    if (this.wishes.get(name) === wish) this.wishes.delete(name);
    wish.ending.abort();
  }
}

class Wish {
  readonly viewers: Viewer[] = [];
  readonly ending = new AbortController();
  readonly file: Promise<Blob>;
  /** Aborted when this file gives way to others. It is downloaded later, then. */
  attempt: AbortController | undefined;
  private keep: (file: Blob) => void = () => {};
  private fail: (error: unknown) => void = () => {};

  constructor(private readonly download: Download) {
    this.file = new Promise((keep, fail) => Object.assign(this, { keep, fail }));
    const { signal } = this.ending;
    signal.addEventListener('abort', () => this.fail(signal.reason)); // nothing happens when the file is here
  }

  get isWanted(): boolean {
    return this.viewers.some(({ signal }) => !signal.aborted);
  }

  get isSeen(): boolean {
    return this.viewers.some(({ signal, isSeen }) => !signal.aborted && isSeen?.value !== false);
  }

  /** Returns whether the download has ended. Only `file` tells how. */
  async run(): Promise<boolean> {
    const attempt = new AbortController();
    const { signal: ending } = this.ending;
    this.attempt = attempt;
    try {
      this.keep(await this.download(AbortSignal.any([attempt.signal, ending])));
    } catch (error) {
      if (attempt.signal.aborted && !ending.aborted) return false;
      this.fail(error);
    } finally {
      this.attempt = undefined;
    }
    return true;
  }
}
