import { LostPartError } from './loadPart.ts';

/** In milliseconds. */
const PAUSE = 2000;
const LONGEST_GAP = 20_000;

interface Gap {
  /** In milliseconds: how long it may last. */
  patience?: number;
  /** Whether it is worth another attempt after this error. */
  mayPass?: (error: unknown) => boolean;
}

/** Does what needs the network, such as to load a part of the app. While the network is gone it tries again. */
export async function throughGaps<Result>(
  attempt: () => Promise<Result>,
  { patience = LONGEST_GAP, mayPass = () => true }: Gap = {},
): Promise<Result> {
  const end = performance.now() + patience;
  for (;;) {
    try {
      return await attempt();
    } catch (error) {
      const isOver = performance.now() > end || error instanceof LostPartError;
      if (isOver || !mayPass(error)) throw error;
    }
    await new Promise((resolve) => setTimeout(resolve, PAUSE));
  }
}

/** Whether a part of the app could not be loaded: a script, a worker or what is compiled in it. */
export function isMissingPart(error: unknown): boolean {
  const names = ['LostWorkerError', 'RuntimeError', 'TypeError'];
  if (!(error instanceof Error)) return false;
  return names.includes(error.name) || isMissingPart(error.cause);
}
