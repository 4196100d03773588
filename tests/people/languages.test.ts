/*
 * These tests run a copy of the built app on a server of their own and check which language people
 * see when the network, the language file or the app's version changes. Each page pretends to be
 * German before it opens the copy. The first test looks into the caches of the service worker as
 * well as at the screen, because a reload without a network can succeed only with what is stored.
 * The second one tampers with the answers for the German file instead.
 */
import {
  cpSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import type { IncomingMessage } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page, Route } from 'playwright';
import { preview } from 'vite';
import { inject, onTestFinished } from 'vitest';
import german from '../../src/vl_localizable/languages/de.json' with { type: 'json' };
import { button, expect, test } from './people.ts';
import { untilStored } from './untilStored.ts';

const { get_started: IN_GERMAN, have_account: LOG_IN_GERMAN } = german.vl_login;
const IN_ENGLISH = 'Create an account';
const ITS_FILE = '**/assets/de-*.js';

test('a German phone starts in German, also without a network and after an update', async ({
  person,
}) => {
  const { url, folder, requests } = await serveCopy();
  const page = await person();
  await speakGerman(page);
  await page.goto(url);
  await expect(button(page, IN_GERMAN)).toBeVisible();
  await expectKept(page, 1);
  await untilStored(page);
  await expectOnlyLanguagesChange(page, requests);
  await page.context().setOffline(true);
  await page.reload();
  await expect(button(page, IN_GERMAN)).toBeVisible();

  await page.context().setOffline(false);
  // The folder is the one being served, so the next check for an update finds the changed files.
  publishNewWords(folder, IN_GERMAN, 'Los geht’s');
  await page.evaluate(async () => void (await (await navigator.serviceWorker.ready).update()));
  // The old version is still stored next to the new one, which makes two.
  await expectKept(page, 2);
  await page.context().setOffline(true);
  await page.reload();
  await expect(button(page, 'Los geht’s')).toBeVisible();
});

test('a language whose file is missing, broken or late leaves nobody without words', async ({
  person,
}) => {
  const { url } = await serveCopy();
  const script = { contentType: 'text/javascript' };
  // The second answer arrives with status 200 but is cut off inside an object, so it fails when it
  // is parsed and not when it is fetched.
  for (const answer of [{ status: 404 }, { ...script, body: 'export default {' }]) {
    const page = await person();
    await speakGerman(page);
    await page.route(ITS_FILE, (route) => route.fulfill(answer));
    await page.goto(url);
    await expect(button(page, IN_ENGLISH)).toBeVisible();
  }
  const page = await person();
  await speakGerman(page);
  // The requests are held here unanswered, so the app has to show English first. Once they
  // continue, the open screen must change to German without a reload.
  const late: Route[] = [];
  await page.route(ITS_FILE, (route) => void late.push(route));
  await page.goto(url);
  await button(page, 'I have an account').click();
  await expect(page.getByText('Enter your private key')).toBeVisible();
  for (const route of late) await route.continue();
  await expect(page.getByText(german.vl_login.enter_account_key_login_hint)).toBeVisible();
  await page.goBack();
  await expect(button(page, LOG_IN_GERMAN)).toBeVisible();
});

/** Serves the built app at an address that the browser has not visited. */
async function serveCopy() {
  // A copy is needed because `publishNewWords` rewrites the files. Port 0 asks for a free port,
  // and another port means another origin, with no caches or workers from elsewhere.
  const folder = mkdtempSync(join(tmpdir(), 'languages-'));
  cpSync(inject('appFolder'), folder, { recursive: true });
  const server = await preview({
    configFile: false,
    build: { outDir: folder },
    preview: { host: '127.0.0.1', port: 0 },
  });
  onTestFinished(async () => {
    await server.close();
    rmSync(folder, { recursive: true });
  });
  const requests: string[] = [];
  server.httpServer.on('request', (request: IncomingMessage) => requests.push(request.url ?? ''));
  return { url: server.resolvedUrls?.local[0] ?? '', folder, requests };
}

async function speakGerman(page: Page): Promise<void> {
  await page.addInitScript(() =>
    Object.defineProperty(Navigator.prototype, 'language', { get: () => 'de-DE' }),
  );
}

/** Somebody chooses English and then German again: nothing else is fetched. */
async function expectOnlyLanguagesChange(page: Page, requests: string[]): Promise<void> {
  // The array is emptied in place, since the server's listener goes on writing into this very one.
  requests.length = 0;
  // English has to come first: it brings the count of German files to 0, so that the return to
  // German shows as 1 and as a single request.
  for (const [language, languages] of [
    ['en', 0],
    ['de', 1],
  ] as const) {
    // Another query makes another script address, for which the browser installs a new worker.
    const worker = `/serviceWorker.js?language=${language}`;
    await page.evaluate(async (worker) => void navigator.serviceWorker.register(worker), worker);
    await expectKept(page, 1, languages);
  }
  const files = requests.filter((path) => !path.startsWith('/serviceWorker.js'));
  expect(files).toEqual([expect.stringMatching(/\/de-/)]);
}

/** Expects so many stored versions, the newest one with its language. */
async function expectKept(page: Page, versions: number, languages = 1): Promise<void> {
  // This runs in the page. Cache names come in the order of their creation, so the last one is the
  // newest; without any cache both numbers are 0.
  const kept = async () => {
    const names = await caches.keys();
    const newest = names.at(-1);
    const files = newest ? await (await caches.open(newest)).keys() : [];
    return {
      versions: names.length,
      languages: files.filter(({ url }) => /\/de-/.test(url)).length,
    };
  };
  // Workers install in the background, so the numbers are polled until they fit.
  await expect.poll(() => page.evaluate(kept)).toEqual({ versions, languages });
}

/** Changes a text as the next version of the app would: a changed file has another name. */
function publishNewWords(folder: string, before: string, after: string): void {
  const assets = join(folder, 'assets');
  const file = readdirSync(assets).find((name) => /^de-.*\.js$/.test(name)) ?? '';
  renameSync(join(assets, file), join(assets, 'de-new.js'));
  // The renaming comes first, so this loop also reaches the renamed file. Every script that
  // mentions the old name must get the new one, or it would ask for a file that is gone.
  for (const path of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
    if (!path.endsWith('.js')) continue;
    const script = readFileSync(join(folder, path), 'utf8');
    const changed = script.replaceAll(file, 'de-new.js').replaceAll(before, after);
    // The worker's script has to differ for the browser to see an update: VERSION = 'abc' becomes
    // VERSION = 'new abc'.
    writeFileSync(join(folder, path), changed.replace("VERSION = '", "VERSION = 'new "));
  }
}
