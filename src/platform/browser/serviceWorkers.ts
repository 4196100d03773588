/** Missing in windows that other apps on iPhones open for a link: there the app runs without a service worker. */
export const serviceWorkers: ServiceWorkerContainer | undefined = navigator.serviceWorker;
