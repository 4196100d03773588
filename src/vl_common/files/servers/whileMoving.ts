import { Failure } from '../../../platform/Failure.ts';

const LONGEST_STANDSTILL = 60_000;

/** Runs a request. Fails when `moved` has not been called for a minute. */
export async function whileMoving<Result>(
  url: string,
  ending: AbortSignal,
  work: (signal: AbortSignal, moved: () => void) => Promise<Result>,
): Promise<Result> {
  const standstill = new AbortController();
  const message = `${new URL(url).host} does not answer`;
  const giveUp = () => standstill.abort(new Failure('SilentFileServerError', message));
  let timer = setTimeout(giveUp, LONGEST_STANDSTILL);
  const moved = () => {
    clearTimeout(timer);
    timer = setTimeout(giveUp, LONGEST_STANDSTILL);
  };
  try {
    return await work(AbortSignal.any([ending, standstill.signal]), moved);
  } finally {
    clearTimeout(timer);
  }
}
