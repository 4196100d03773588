/** In milliseconds. */
const FIRST_PAUSE = 3000;
const LONGEST_PAUSE = 60_000;
/** In milliseconds. What a server has done for so long counts as done, also if it ends it then. */
const LONG_ENOUGH = 30_000;

/**
 * For what a busy or silent server has not done: it is tried again after three seconds, and then after twice as long each
 * time, up to a minute. After half a minute without a new try it begins anew.
 */
export class Repetition {
  private timer: ReturnType<typeof setTimeout> | undefined;
  private pause = FIRST_PAUSE;
  private triedAt = Number.NEGATIVE_INFINITY;

  constructor(
    private readonly tryAgain: () => void,
    private readonly signal: AbortSignal,
  ) {
    signal.addEventListener('abort', () => clearTimeout(this.timer));
  }

  /** Plans one try for all calls until then, and none when the user has left the circle. */
  soon(): void {
    if (this.signal.aborted || this.timer) return;
    const isQuiet = performance.now() - this.triedAt > LONG_ENOUGH;
    this.pause = isQuiet ? FIRST_PAUSE : Math.min(2 * this.pause, LONGEST_PAUSE);
    this.timer = setTimeout(() => this.hurry(), this.pause);
  }

  /** Does now what is planned. */
  hurry(): void {
    if (this.signal.aborted || !this.timer) return;
    clearTimeout(this.timer);
    this.timer = undefined;
    this.triedAt = performance.now();
    this.tryAgain();
  }
}
