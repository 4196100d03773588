/**
 * Starts the app without a network. The build adds VERSION and FILES: a version is stored whole or not at all. It also
 * adds DOCUMENTS, pages of the operator's that may have the same origin and are not the app.
 */

addEventListener('install', (event) => {
  event.waitUntil(store());
  skipWaiting();
});

addEventListener('activate', (event) => {
  event.waitUntil(forgetOldVersions());
  event.waitUntil(clients.claim()); // or the page of the first visit would ask the server, which may have moved on
});

addEventListener('fetch', (event) => {
  const { request } = event;
  const { origin } = new URL(request.url);
  if (origin === location.origin && !DOCUMENTS.includes(request.url))
    event.respondWith(answer(request));
});

async function store() {
  await caches.delete(VERSION); // the newest comes last, also when it is an old one that came back
  const cache = await caches.open(VERSION);
  try {
    await cache.addAll(FILES.map((file) => new Request(file, { cache: 'no-cache' })));
  } catch (error) {
    await caches.delete(VERSION);
    throw error;
  }
}

/** The one before this stays: a page that is still open may ask for a part of it. */
async function forgetOldVersions() {
  const others = (await caches.keys()).filter((name) => name !== VERSION);
  await Promise.all(others.slice(0, -1).map((name) => caches.delete(name)));
}

async function answer(request) {
  const wanted = request.mode === 'navigate' ? '/' : request;
  const ignoreVary = true; // servers send the same file to everybody, whatever they say
  return (
    (await caches.match(wanted, { ignoreVary, cacheName: VERSION })) ??
    (await caches.match(wanted, { ignoreVary })) ??
    fetch(request)
  );
}
