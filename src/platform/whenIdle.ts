/** In milliseconds. */
const MOMENT = 50;

/** Calls `run` once the screen is drawn and nothing else waits. Returns the function that prevents it. */
export function whenIdle(run: () => void, options?: IdleRequestOptions): () => void {
  // Safari does not tell when it is idle.
  if (!globalThis.requestIdleCallback) {
    const timer = setTimeout(run, MOMENT);
    return () => clearTimeout(timer);
  }
  const idle = requestIdleCallback(run, options);
  return () => cancelIdleCallback(idle);
}
