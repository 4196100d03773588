const { serviceWorker } = navigator;
const register = serviceWorker.register.bind(serviceWorker);

/** It would answer with the app's own first page instead of this one. */
serviceWorker.register = () => Promise.reject(new Error('Not while measuring'));

/** For a page that nobody loads again. Resolves when it answers this one. */
export async function startServiceWorker(): Promise<void> {
  await register('/serviceWorker.js');
  while (!serviceWorker.controller) await new Promise((resolve) => setTimeout(resolve, 10));
}
