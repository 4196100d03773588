/** A phone may end a page that nobody sees without another word. Gives the function that ends the watch. */
export function whenHidden(run: () => void): () => void {
  const { document } = globalThis;
  if (!document) return () => {};
  const look = () => {
    if (document.visibilityState === 'hidden') run();
  };
  document.addEventListener('visibilitychange', look);
  return () => document.removeEventListener('visibilitychange', look);
}
