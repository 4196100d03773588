import { serviceWorkers } from '../platform/browser/serviceWorkers.ts';
import { whenThereIsTime } from '../vl_common/utils/whenThereIsTime.ts';
import type { Localized } from '../vl_localizable/Localized.ts';

/** Has the service worker store the app and the user's language, for starts without a network. */
export function storeApp({ localeNotifier }: Localized): void {
  const store = () => {
    const worker = `/serviceWorker.js?language=${localeNotifier.value}`;
    serviceWorkers?.register(worker).catch(console.error);
  };
  store();
  localeNotifier.subscribe(store);
  serviceWorkers?.addEventListener('controllerchange', storeRest);
  addEventListener('online', storeRest);
  whenThereIsTime(storeRest);
}

/** Has it store what the first version still lacks: the network may have gone, or the app. */
function storeRest(): void {
  const loaded = performance.getEntriesByType('resource').map(({ name }) => name);
  serviceWorkers?.controller?.postMessage(loaded);
}
