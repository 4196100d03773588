import { whenIdle } from '../../platform/whenIdle.ts';

/** In milliseconds. A slow phone takes so long to show the chats, and is idle at times while it waits for databases. */
const START = 1500;

/** Runs later what the first screen does not need, but the next tap may. Returns the function that cancels it. */
export function whenThereIsTime(run: () => void): () => void {
  let prevent = () => clearTimeout(timer);
  const timer = setTimeout(() => {
    prevent = whenIdle(run);
  }, START);
  return () => prevent();
}
