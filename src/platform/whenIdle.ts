/** In milliseconds. */
const MOMENT = 50;

/** Once the screen is drawn and nothing else waits. Gives the function that prevents it. */
export function whenIdle(run: () => void, options?: IdleRequestOptions): () => void {
  // Safari does not tell when it is idle.
  if (!globalThis.requestIdleCallback) {
    const timer = setTimeout(run, MOMENT);
    return () => clearTimeout(timer);
  }
  const idle = requestIdleCallback(run, options);
  return () => cancelIdleCallback(idle);
}
