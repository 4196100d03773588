const { serviceWorker } = navigator;
const register = serviceWorker.register.bind(serviceWorker);

/** The service worker would answer with the app's own first page instead of this one. */
serviceWorker.register = () => Promise.reject(new Error('Not while measuring'));

/** Starts the service worker for a page that is not loaded again. Resolves when it answers this page. */
export async function startServiceWorker(): Promise<void> {
  await register('/serviceWorker.js');
  while (!serviceWorker.controller) await new Promise((resolve) => setTimeout(resolve, 10));
}
