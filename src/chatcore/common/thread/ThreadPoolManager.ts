import type { NostrTasks } from '../../../nostr/NostrTasks.ts';
import type { WorkerThread } from '../../../platform/threads/WorkerThread.ts';
import type { AlgorithmTasks } from './AlgorithmTasks.ts';

/** Two threads beside the main one: a large file never holds up what relays say. */
export class ThreadPoolManager {
  /** `runOtherTask.readFrames(…)`, and so on. */
  readonly runOtherTask: NostrTasks;
  readonly runAlgorithmTask: AlgorithmTasks;

  constructor(
    private readonly other: WorkerThread<NostrTasks>,
    private readonly algorithm: WorkerThread<AlgorithmTasks>,
  ) {
    this.runOtherTask = other.tasks;
    this.runAlgorithmTask = algorithm.tasks;
  }

  /** Gets them ready for the first task. Threads that live stay as they are. */
  initialize(): void {
    this.startAlgorithm();
    this.other.start();
  }

  /** For a file that is on its way. */
  startAlgorithm(): void {
    this.algorithm.start();
  }
}
