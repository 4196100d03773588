import { Failure } from '../../../platform/Failure.ts';

const LONGEST_STANDSTILL = 60_000;

/** Runs a request. Fails when `moved` has not been called for so many milliseconds. */
export async function whileMoving<Result>(
  url: string,
  ending: AbortSignal,
  work: (signal: AbortSignal, moved: () => void) => Promise<Result>,
  longestStandstill = LONGEST_STANDSTILL,
): Promise<Result> {
  const standstill = new AbortController();
  const message = `${new URL(url).host} does not answer`;
  const giveUp = () => standstill.abort(new Failure('SilentFileServerError', message));
  let timer = setTimeout(giveUp, longestStandstill);
  const moved = () => {
    clearTimeout(timer);
    timer = setTimeout(giveUp, longestStandstill);
  };
  try {
    return await work(AbortSignal.any([ending, standstill.signal]), moved);
  } catch (error) {
    throw standstill.signal.reason ?? error; // browsers only say that it failed
  } finally {
    clearTimeout(timer);
  }
}
