import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join, sep } from 'node:path';
import type { Plugin, Rolldown } from 'vite';

/** All in one file. The first part that answers a request is the only one. */
const SOURCES = ['openedFiles.js', 'serviceWorker.js'].map(
  (name) => new URL(`../src/app/${name}`, import.meta.url),
);
const FILE_NAME = 'serviceWorker.js';
/** Large icons, which only a device that installs the app asks for. */
const FOR_INSTALLING = /-512\.png$/;

/** How the names of files begin that somebody new needs after the first screen, one after the other. */
const NEXT = [
  'roboto-latin-wght',
  'home',
  'firstPages',
  'eventWorker',
  'tasks',
  'storageWorker',
  'sqlite3',
  'algorithmWorker',
  'initNostrMls',
  'ChatMessagePage',
];

/** Ends the service worker that a built app has left behind at this address, and what it stored. */
const FAREWELL = `
addEventListener('install', () => skipWaiting());
addEventListener('activate', (event) => event.waitUntil(leave()));
async function leave() {
  for (const name of await caches.keys()) await caches.delete(name);
  await registration.unregister();
  for (const page of await clients.matchAll({ type: 'window' })) await page.navigate(page.url);
}`;

/** By their codes. A phone keeps only the one that it shows. */
function filesOfLanguages(bundle: Rolldown.OutputBundle): Record<string, string> {
  const languages: Record<string, string> = {};
  for (const file of Object.values(bundle)) {
    const source = file.type === 'chunk' ? file.facadeModuleId : undefined;
    const [, code] = /\/vl_localizable\/languages\/(\w+)\.json$/.exec(source ?? '') ?? [];
    if (code) languages[code] = `/${file.fileName}`;
  }
  return languages;
}

/** Begins with what somebody new needs next. All others follow, the smallest first. */
function inOrder(files: string[], sizeOf: (file: string) => number): string[] {
  const next = NEXT.flatMap((name) => {
    const named = files.filter((file) => file.startsWith(`assets/${name}-`));
    if (!named.length) throw new Error(`The built app has no file "${name}"`);
    return named;
  });
  const bySize = files.toSorted((one, other) => sizeOf(one) - sizeOf(other));
  return [...new Set([...next, ...bySize])];
}

/** Adds a service worker to the built app, which knows all of its files. */
export function offlineStart(): Plugin {
  let documents: string[] = [];
  return {
    name: 'offline-start',
    configResolved({ env }) {
      const { webPages = {} } = JSON.parse(env.VITE_OPERATOR ?? '{}');
      documents = Object.values(webPages);
    },
    writeBundle({ dir = '' }, bundle) {
      if (!existsSync(join(dir, 'index.html'))) return; // a page of the tests, which is not the app
      const languages = filesOfLanguages(bundle);
      const files = readdirSync(dir, { recursive: true, encoding: 'utf8' })
        .filter((file) => file !== FILE_NAME && !FOR_INSTALLING.test(file))
        .filter((file) => statSync(join(dir, file)).isFile())
        .sort();
      const source = SOURCES.map((file) => readFileSync(file, 'utf8')).join('\n');
      const version = createHash('sha256').update(source);
      for (const file of files) version.update(file).update(readFileSync(join(dir, file)));
      const sizeOf = (file: string) => statSync(join(dir, file)).size;
      const addresses = inOrder(files, sizeOf)
        .map((file) => (file === 'index.html' ? '/' : `/${file.replaceAll(sep, '/')}`))
        .filter((address) => !Object.values(languages).includes(address));
      const html = readFileSync(join(dir, 'index.html'), 'utf8');
      const opening = addresses.filter((address) => address === '/' || html.includes(address));
      const facts = [
        `const VERSION = '${version.digest('hex')}';`,
        `const FILES = ${JSON.stringify(addresses)};`,
        `const OPENING = ${JSON.stringify(opening)};`,
        `const LANGUAGES = ${JSON.stringify(languages)};`,
        `const DOCUMENTS = ${JSON.stringify(documents)};`,
        source,
      ];
      writeFileSync(join(dir, FILE_NAME), facts.join('\n'));
    },
    configureServer(server) {
      server.middlewares.use(`/${FILE_NAME}`, (_request, response) => {
        response.setHeader('content-type', 'text/javascript').end(FAREWELL);
      });
    },
  };
}
