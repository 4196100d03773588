import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright';
import { build, preview } from 'vite';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { chromiumOptions } from './support/chromiumOptions.ts';
import type { OpenStorage } from './support/storagePage.ts';

declare const openStorage: OpenStorage;
declare let storage: Awaited<ReturnType<OpenStorage>>;

const PAGE = 'tests/support/storagePage.html';
const PHONES = 4;
const KILLS = 5;
const SECRET = `This is nobody's business: ${crypto.randomUUID()}`;

const directory = mkdtempSync(join(tmpdir(), 'storage-'));
let url: string;
let stopServer: () => Promise<void>;

beforeAll(async () => {
  const outDir = join(directory, 'app');
  await build({ logLevel: 'error', build: { outDir, rollupOptions: { input: PAGE } } });
  const server = await preview({ build: { outDir }, preview: { host: '127.0.0.1', port: 0 } });
  url = `${server.resolvedUrls?.local[0]}${PAGE}`;
  stopServer = () => server.close();
}, 60_000);

afterAll(async () => {
  await stopServer();
  rmSync(directory, { recursive: true, maxRetries: 3 });
});

/** A browser with its data in the folder of this name. */
async function openPhone(name: string): Promise<Page> {
  const context = await chromium.launchPersistentContext(join(directory, name), chromiumOptions);
  const page = await context.newPage();
  await page.goto(url);
  await page.evaluate(async () => {
    storage = await openStorage();
  });
  return page;
}

test('a browser that is killed while it writes loses nothing, and leaves nothing to read', async () => {
  const phones = Array.from({ length: PHONES }, (_, i) => `killed-${i}`);
  await Promise.all(phones.map((phone) => killAgainAndAgain(phone)));
  for (const phone of phones) {
    expect(filesHolding('/tested', phone)).not.toEqual([]); // the name of the database is no secret
    expect(filesHolding(SECRET, phone)).toEqual([]);
  }
}, 240_000);

async function killAgainAndAgain(phone: string): Promise<void> {
  let reported = 0;
  for (let kill = 0; kill <= KILLS; kill++) {
    const page = await openPhone(phone);
    const { counts, state } = await page.evaluate(() => storage.look());
    expect(state).toBe('ok');
    expect(counts[0]).toBe(counts[1]);
    expect(counts[0]).toBeGreaterThanOrEqual(reported);
    if (kill === KILLS) await page.context().close();
    else reported = await killWhileWriting(page, 1 + 3 * kill);
  }
}

/** Gives how much was reported as written before the end. */
async function killWhileWriting(page: Page, transactions: number): Promise<number> {
  let [reported, left] = [0, transactions];
  const enough = new Promise<void>((resolve) => {
    page.on('console', (message) => {
      const written = /^written (\d+)/.exec(message.text());
      if (written) reported = Number(written[1]);
      if (written && --left === 0) resolve();
    });
  });
  page.evaluate((text) => storage.writeOn(text), SECRET).catch(() => {}); // ends with the browser
  await enough;
  const session = await page.context().newCDPSession(page);
  const isGone = new Promise((resolve) => page.context().on('close', resolve));
  session.send('Browser.crash').catch(() => {});
  await isGone;
  return reported;
}

function filesHolding(text: string, phone: string): string[] {
  return readdirSync(join(directory, phone), { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((file) => join(file.parentPath, file.name))
    .filter((file) => readFileSync(file).includes(text));
}

test('on a full device everything saved is still found, and written once there is space', async () => {
  const page = await openPhone('full');
  const session = await page.context().newCDPSession(page);
  const { origin } = new URL(url);
  await session.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1 });
  const full = page.evaluate(() => storage.write('x'.repeat(1e7)));
  await expect(full).rejects.toThrow('no space left');
  const lengths = () => storage.texts().then((texts) => texts.map(({ length }) => length));
  await page.evaluate(() => storage.save('x'.repeat(2e7)));
  expect(await page.evaluate(lengths)).toEqual([2e7]);

  await session.send('Storage.overrideQuotaForOrigin', { origin });
  await page.evaluate(() => storage.close());
  await page.context().close();
  const later = await openPhone('full');
  expect(await later.evaluate(lengths)).toEqual([2e7]);
  await later.context().close();
}, 60_000);
