/**
 * Safari keeps a page that was left for another one in its tab, with workers and all that they hold. The app on the next
 * page would find the databases in use, and nobody could close that tab. So the worker ends with its page, and whoever
 * comes back to it starts the app anew.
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
