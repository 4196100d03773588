/** Whether people see another app, or nothing. */
export function isHidden(): boolean {
  return globalThis.document?.visibilityState === 'hidden';
}

/**
 * Calls `run` when people don't see the page any more: a phone may end it without telling. Returns the function that
 * ends the watch.
 */
export function whenHidden(run: () => void): () => void {
  return watch(() => isHidden() && run());
}

/** Calls `run` when people come back to the app. Returns the function that ends the watch. */
export function whenSeenAgain(run: () => void): () => void {
  return watch(() => isHidden() || run());
}

function watch(look: () => void): () => void {
  const { document } = globalThis;
  if (!document) return () => {};
  document.addEventListener('visibilitychange', look);
  return () => document.removeEventListener('visibilitychange', look);
}
