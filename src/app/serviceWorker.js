/**
 * Starts the app without a network. The build adds VERSION and FILES: a new version is stored whole or not at all. With
 * it comes the file of one language: the page names that in this worker's address, and the build lists them in
 * LANGUAGES. It also adds DOCUMENTS, pages of the operator's that may have the same origin and are not the app.
 *
 * On a slow network somebody new would wait for all that is stored meanwhile. So their first version begins with OPENING,
 * the files of the first screen. The others follow in the order in which people need them, which is that of FILES.
 */

/** The cache of `sharedContent.ts`, with what another app has just handed over. */
const SHARED = 'shared';

/** The file with the chosen language. There is none for English, which every version has. */
const texts = LANGUAGES[new URLSearchParams(location.search).get('language')];

/** In milliseconds. Browsers let a worker open a page only shortly after a tap. */
const PATIENCE = 500;

/** In milliseconds. A page that has not answered by then sleeps. */
const LONGEST_ANSWER = 1000;

/** In milliseconds: how long a page waits for a file while the network is gone. */
const LONGEST_GAP = 20_000;
/** In milliseconds: between two attempts to fetch it. */
const PAUSE = 500;

/** In milliseconds. Pages are not opened anew more often: a server may lack a file of its newest version. */
const REST = 60_000;

/** So many files are fetched at once while people may wait for others. */
const LANES = 3;

/** The files that are being fetched, by their addresses. */
const underWay = new Map();
/** Those of them for which a page waits. */
const awaited = new Set();
let rest;
/** When a page last asked for a part of the app that the server no longer has. */
let lastLoss = 0;

addEventListener('install', (event) => {
  event.waitUntil(store());
  skipWaiting();
});

addEventListener('activate', (event) => {
  event.waitUntil(forgetOldVersions());
  event.waitUntil(forgetOtherLanguages());
  event.waitUntil(clients.claim()); // the page of the first visit would ask the server, which may be newer
});

addEventListener('fetch', (event) => {
  const { request } = event;
  const { origin, pathname } = new URL(request.url);
  if (origin !== location.origin || DOCUMENTS.includes(request.url)) return;
  const isShared = request.method === 'POST' && pathname === '/share';
  event.respondWith(isShared ? handOver(request) : answer(request));
});

/**
 * From a page in which people want to go on, or with the addresses of what a page has loaded. Some of that may have come
 * before it asked this worker.
 */
addEventListener('message', (event) => {
  if (event.data === 'goOnHere') return event.waitUntil(goOnIn(event.source));
  rest ??= storeRest(event.data).finally(() => {
    rest = undefined;
  });
  event.waitUntil(rest.catch(() => {})); // without a network the next start goes on
});

addEventListener('notificationclick', (event) => {
  event.notification.close();
  event.waitUntil(openChat(event.notification.tag));
});

/** Stores this version, or how the first one begins. If only the language has changed, only its file is fetched. */
async function store() {
  if (await isStored()) return add(texts ? [texts] : []);
  await caches.delete(VERSION); // the newest has to come last, also when an old version has come back
  const files = (await versions()).length ? FILES : OPENING;
  try {
    await add(texts ? [...files, texts] : files);
  } catch (error) {
    await caches.delete(VERSION);
    throw error;
  }
}

async function isStored() {
  const newest = (await versions()).at(-1);
  return newest === VERSION && Boolean(await caches.match('/', { cacheName: VERSION }));
}

/** Stores all of these files, or none. */
async function add(files) {
  const cache = await caches.open(VERSION);
  await cache.addAll(files.map((file) => new Request(file, { cache: 'no-cache' })));
}

/** Stores what this version still lacks: first what a page has loaded, since the browser has that already. */
async function storeRest(loaded) {
  const stored = pathsOf(await (await caches.open(VERSION)).keys());
  const isLoaded = pathsOf(loaded.map((url) => ({ url })));
  const files = new Set([...FILES.filter((file) => isLoaded.has(file)), ...FILES]);
  const missing = [...files].filter((file) => !stored.has(file));
  const goOn = async () => {
    while (missing.length) {
      await Promise.allSettled(awaited); // pages come first
      await keep(missing.shift());
    }
  };
  await Promise.all(Array.from({ length: LANES }, goOn));
}

function pathsOf(requests) {
  return new Set(requests.map(({ url }) => new URL(url).pathname));
}

/** Stores this file once, however many wait for it. */
function keep(file) {
  const known = underWay.get(file);
  if (known) return known;
  const keeping = fetchAndStore(file).finally(() => underWay.delete(file));
  underWay.set(file, keeping);
  return keeping;
}

async function fetchAndStore(file) {
  const response = await fetch(file, { cache: 'no-cache' });
  if (!response.ok || isGone(file, response)) throw new Error(`The server has no ${file}`);
  await (await caches.open(VERSION)).put(file, response);
}

/** Returns whether a part of the app is no longer on the server. Some servers send their first page in its place. */
function isGone(file, { headers, status }) {
  const isPage = headers.get('content-type')?.startsWith('text/html');
  return file.startsWith('/assets/') && (status === 404 || isPage === true);
}

/** Deletes the other languages. A page that shows one of them has loaded it already. */
async function forgetOtherLanguages() {
  const cache = await caches.open(VERSION);
  const others = Object.values(LANGUAGES).filter((file) => file !== texts);
  await Promise.all(others.map((file) => cache.delete(file)));
}

/** Returns the stored versions, the oldest first. */
async function versions() {
  return (await caches.keys()).filter((name) => name !== SHARED);
}

/** Deletes old versions, but not the last one before this: a page that is still open may ask for a part of it. */
async function forgetOldVersions() {
  const others = (await versions()).filter((name) => name !== VERSION);
  await Promise.all(others.slice(0, -1).map((name) => caches.delete(name)));
}

/** Answers with what is stored, or else asks the network. Pages get files of this version also after a short gap in it. */
async function answer(request) {
  const isPage = request.mode === 'navigate';
  const wanted = isPage ? '/' : request;
  const newer = isPage && isOutdated() && (await fetch('/', { cache: 'no-cache' }).catch(() => {}));
  const stored = newer || (await find(wanted));
  if (stored) return stored;
  const file = new URL(request.url).pathname;
  if (isPage || !FILES.includes(file)) return fetchPart(request);
  const end = Date.now() + LONGEST_GAP;
  for (;;) {
    await keepForPage(file);
    const kept = await find(wanted);
    if (kept) return kept;
    try {
      return await fetchPart(request);
    } catch (error) {
      if (Date.now() > end) throw error;
    }
    await new Promise((resolve) => setTimeout(resolve, PAUSE));
  }
}

/** Asks the network. If the server no longer has a part of a page's version, the page starts anew with the newest one. */
async function fetchPart(request) {
  const response = await fetch(request);
  if (isGone(new URL(request.url).pathname, response) && !isOutdated()) {
    lastLoss = Date.now();
    for (const page of await openPages()) page.navigate(page.url).catch(() => {}); // another worker has it now
  }
  return response;
}

/** Returns whether the server has a newer version than a page, of which this worker may not have heard yet. */
function isOutdated() {
  return Date.now() - lastLoss < REST;
}

async function find(wanted) {
  const ignoreVary = true; // servers send the same file to everybody, whatever they say
  return (
    (await caches.match(wanted, { ignoreVary, cacheName: VERSION })) ??
    (await caches.match(wanted, { ignoreVary }))
  );
}

/** Stores a file for which a page waits, before all others. */
async function keepForPage(file) {
  const keeping = keep(file);
  awaited.add(keeping);
  await keeping.catch(() => {}); // the page hears of it from its own request
  awaited.delete(keeping);
}

/** Takes what another app shares to the app's page. Any web page can send the same: the app asks before it passes it on. */
async function handOver(request) {
  const path = crypto.randomUUID();
  await keepShared(request, path).catch(console.error); // the app says that there is none
  const link = `sovna://shareLinkWithScheme?path=${path}`;
  return Response.redirect(`/?${new URLSearchParams({ link })}`, 303);
}

/** Keeps what was shared as it came, until people have chosen a chat, in the place of what was shared before. */
async function keepShared(request, path) {
  await caches.delete(SHARED);
  await (await caches.open(SHARED)).put(`/${SHARED}/${path}`, new Response(await request.blob()));
}

/** Opens a chat in the page that has the app. One that sleeps does not answer, but does it when it wakes up. */
async function openChat(chat) {
  const pages = await openPages({ includeUncontrolled: true });
  const late = new Promise((resolve) => setTimeout(resolve, pages.length && PATIENCE, pages[0]));
  const page = await Promise.race([...pages.map((page) => whenTaken(page, chat)), late]);
  const link = `sovna://openChat?id=${encodeURIComponent(chat)}`;
  const shown = page ? page.focus() : clients.openWindow(`/?link=${encodeURIComponent(link)}`);
  await shown.catch(() => {}); // the browser may refuse it, but the chat is open
}

/** Returns the pages that have the app. */
async function openPages(options) {
  const windows = await clients.matchAll({ type: 'window', ...options });
  return windows.filter(({ url }) => !DOCUMENTS.includes(url));
}

function whenTaken(page, chat) {
  return new Promise((resolve) => {
    ask(page, { tappedThread: chat }).then((isTaken) => isTaken && resolve(page));
  });
}

/** Has all other pages give way that are not needed. */
async function goOnIn(page) {
  const others = (await openPages()).filter(({ id }) => id !== page.id);
  await Promise.all(others.map(giveWay));
}

/** Has a page free the databases. One that sleeps cannot say that it is needed, and nobody sees it. */
async function giveWay(page) {
  const sleeps = new Promise((resolve) => setTimeout(resolve, LONGEST_ANSWER, false));
  const isNeeded = await Promise.race([ask(page, 'isNeeded'), sleeps]);
  if (!isNeeded) await page.navigate('/?hasGivenWay').catch(() => {}); // another worker has it now
}

/** Resolves with what the page answers. One that sleeps answers when it wakes up. */
function ask(page, question) {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = ({ data }) => resolve(data);
    page.postMessage(question, [port2]);
  });
}
