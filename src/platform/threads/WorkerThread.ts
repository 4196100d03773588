import type { Endpoint } from 'comlink';
import { LastingObject } from './LastingObject.ts';
import { Lifeline } from './Lifeline.ts';
import { reach } from './remote.ts';

/** A browser's worker, or what stands in for one. */
export interface StartedWorker extends Endpoint {
  terminate(): void;
}

/** The worker is gone, and what it had in memory. The next call finds a new one. */
export class LostWorkerError extends Error {
  override name = 'LostWorkerError';
}

type Task = (...values: unknown[]) => Promise<unknown>;

/** A worker that is there whenever it is called. Browsers never answer for one that did not load or broke down. */
export class WorkerThread<Tasks extends object> {
  /** What the worker offers. Each call goes to the one that lives. */
  readonly tasks = new Proxy({} as Tasks, {
    get: (_, name) => (name === 'then' ? undefined : this.task(name)),
  });
  private living: Tasks | undefined;

  constructor(private readonly startWorker: () => StartedWorker) {}

  /** Nothing happens when it lives. */
  start(): Tasks {
    this.living ??= this.startNew();
    return this.living;
  }

  private task(name: string | symbol): Task {
    return async (...values) => {
      const call = () => (Reflect.get(this.start(), name) as Task)(...values);
      const answer = call();
      const worker = this.living;
      if (typeof (await answer) !== 'function') return answer;
      return new LastingObject(answer, worker, () => this.start(), call).part();
    };
  }

  private startNew(): Tasks {
    const worker = this.startWorker();
    const lifeline = new Lifeline();
    const fail = () => {
      if (lifeline.isCut) return;
      worker.terminate();
      this.living = undefined;
      lifeline.cut(new LostWorkerError('Something in the app broke down. Try it again.'));
    };
    worker.addEventListener('error', fail);
    worker.addEventListener('messageerror', fail);
    return reach<Tasks>(worker, lifeline);
  }
}
