import type { Endpoint } from 'comlink';
import { LastingObject } from './LastingObject.ts';
import { Lifeline } from './Lifeline.ts';
import { reach } from './remote.ts';

/** A browser's worker, or what stands in for one. */
interface StartedWorker extends Endpoint {
  terminate(): void;
}

/** The worker is gone, and what it had in memory. The next call finds a new one. */
export class LostWorkerError extends Error {
  override name = 'LostWorkerError';
}

type Task = (...values: unknown[]) => Promise<unknown>;

/**
 * A worker that is started when it is called. When it does not load or breaks down, its callers get an error: a browser
 * would let them wait for ever.
 */
export class WorkerThread<Tasks extends object> {
  /** What the worker offers. Each call goes to the worker that runs at the moment. */
  readonly tasks = new Proxy({} as Tasks, {
    get: (_, name) => (name === 'then' ? undefined : this.task(name)),
  });
  private living: Tasks | undefined;
  private end = () => {};
  private underWay = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;

  /**
   * After `patience` milliseconds without a task the worker ends: each holds several megabytes. Only for tasks that
   * leave nothing in it.
   */
  constructor(
    private readonly startWorker: () => StartedWorker,
    private readonly patience?: number,
  ) {}

  /** Starts the worker, unless it runs already. */
  start(): Tasks {
    this.living ??= this.startNew();
    this.endLater();
    return this.living;
  }

  private endLater(): void {
    clearTimeout(this.timer);
    if (this.patience === undefined || this.underWay) return;
    this.timer = setTimeout(() => this.end(), this.patience);
  }

  private async during<Answer>(task: () => Promise<Answer>): Promise<Answer> {
    this.underWay++;
    try {
      return await task();
    } finally {
      this.underWay--;
      this.endLater();
    }
  }

  private task(name: string | symbol): Task {
    return async (...values) => {
      const call = () => this.during(() => (Reflect.get(this.start(), name) as Task)(...values));
      const answer = call();
      const worker = this.living;
      if (typeof (await answer) !== 'function') return answer;
      return new LastingObject(answer, worker, () => this.start(), call).part();
    };
  }

  private startNew(): Tasks {
    const worker = this.startWorker();
    const lifeline = new Lifeline();
    const end = () => {
      if (lifeline.isCut) return;
      worker.terminate();
      this.living = undefined;
      lifeline.cut(new LostWorkerError('Something in the app broke down. Try it again.'));
    };
    this.end = end;
    worker.addEventListener('error', end);
    worker.addEventListener('messageerror', end);
    return reach<Tasks>(worker, lifeline);
  }
}
