import { nextTask } from '../../../platform/threads/nextTask.ts';

/** After so many tasks the browser may draw: thousands of quick ones would hold it up. */
const MOST_IN_A_ROW = 50;

/** Runs tasks side by side, but only so many at once, and those with the same name one after the other. */
export class Turns {
  private readonly lastTurns = new Map<string, Promise<unknown>>();
  private readonly waiting: (() => void)[] = [];
  private running = 0;
  private started = 0;

  constructor(private readonly most = Number.POSITIVE_INFINITY) {}

  /** Without a name a task waits for no other with the same one. With `isFirst` it goes before all that wait for a place. */
  async run<Result>(
    name: string | undefined,
    task: () => Promise<Result>,
    { isFirst = false } = {},
  ): Promise<Result> {
    if (name === undefined) return this.runSoon(task, isFirst);
    const last = this.lastTurns.get(name) ?? Promise.resolve();
    const turn = last.catch(() => {}).then(() => this.runSoon(task));
    this.lastTurns.set(name, turn);
    try {
      return await turn;
    } finally {
      if (this.lastTurns.get(name) === turn) this.lastTurns.delete(name);
    }
  }

  private async runSoon<Result>(task: () => Promise<Result>, isFirst = false): Promise<Result> {
    if (this.running === this.most)
      await new Promise<void>((resolve) => {
        if (isFirst) this.waiting.unshift(resolve);
        else this.waiting.push(resolve);
      });
    else this.running++;
    try {
      if (++this.started % MOST_IN_A_ROW === 0) await nextTask();
      return await task();
    } finally {
      const next = this.waiting.shift();
      if (next) next();
      else this.running--;
    }
  }
}
