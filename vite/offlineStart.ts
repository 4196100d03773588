import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join, sep } from 'node:path';
import type { Plugin } from 'vite';

/** In one file, where the first one that answers a request is the only one. */
const SOURCES = ['openedFiles.js', 'serviceWorker.js'].map(
  (name) => new URL(`../src/app/${name}`, import.meta.url),
);
const FILE_NAME = 'serviceWorker.js';

/** Ends the service worker that a built app has left behind at this address, and what it stored. */
const FAREWELL = `
addEventListener('install', () => skipWaiting());
addEventListener('activate', (event) => event.waitUntil(leave()));
async function leave() {
  for (const name of await caches.keys()) await caches.delete(name);
  await registration.unregister();
  for (const page of await clients.matchAll({ type: 'window' })) await page.navigate(page.url);
}`;

/** Gives the built app a service worker that knows all of its files. */
export function offlineStart(): Plugin {
  let documents: string[] = [];
  return {
    name: 'offline-start',
    configResolved({ env }) {
      const { webPages = {} } = JSON.parse(env.VITE_OPERATOR ?? '{}');
      documents = Object.values(webPages);
    },
    writeBundle({ dir = '' }) {
      const files = readdirSync(dir, { recursive: true, encoding: 'utf8' })
        .filter((file) => file !== FILE_NAME && statSync(join(dir, file)).isFile())
        .sort();
      const source = SOURCES.map((file) => readFileSync(file, 'utf8')).join('\n');
      const version = createHash('sha256').update(source);
      for (const file of files) version.update(file).update(readFileSync(join(dir, file)));
      const addresses = files.map((file) =>
        file === 'index.html' ? '/' : `/${file.replaceAll(sep, '/')}`,
      );
      const facts = [
        `const VERSION = '${version.digest('hex')}';`,
        `const FILES = ${JSON.stringify(addresses)};`,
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
