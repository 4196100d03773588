/**
 * Ends the worker when its page is left. Safari keeps such a page in its tab, with workers and all that they hold: the
 * app on the next page would find the databases in use, and people could not close that tab. When they come back to the
 * page, the app starts again.
 */
export function endWhenLeft(worker: Worker): Worker {
  addEventListener('pagehide', ({ persisted }) => {
    if (persisted) worker.terminate();
  });
  addEventListener('pageshow', ({ persisted }) => {
    if (persisted) location.reload();
  });
  return worker;
}
