/** Whether people see another app, or nothing. */
export function isHidden(): boolean {
  return globalThis.document?.visibilityState === 'hidden';
}

/** A phone may end a page that nobody sees without another word. Gives the function that ends the watch. */
export function whenHidden(run: () => void): () => void {
  return watch(() => isHidden() && run());
}

/** For the return to the app. Gives the function that ends the watch. */
export function whenSeenAgain(run: () => void): () => void {
  return watch(() => isHidden() || run());
}

function watch(look: () => void): () => void {
  const { document } = globalThis;
  if (!document) return () => {};
  document.addEventListener('visibilitychange', look);
  return () => document.removeEventListener('visibilitychange', look);
}
