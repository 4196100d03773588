/** Only phones know the kind of their connection. */
interface Connection extends EventTarget {
  readonly type?: string;
}

/**
 * Calls `run` when the device is online after a change, also from one network to another: open connections may be dead
 * without any sign. Returns the function that ends the watch.
 */
export function whenNetworkChanges(run: () => void): () => void {
  if (!globalThis.window) return () => {};
  const { connection } = navigator as { connection?: Connection };
  let type = connection?.type;
  const look = () => {
    // The browser also tells of every new estimate of the speed.
    if (connection?.type === type) return;
    type = connection?.type;
    if (navigator.onLine) run();
  };
  window.addEventListener('online', run);
  connection?.addEventListener('change', look);
  return () => {
    window.removeEventListener('online', run);
    connection?.removeEventListener('change', look);
  };
}
