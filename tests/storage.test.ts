import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { type BrowserContext, chromium, type Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { chromiumOptions } from './support/chromiumOptions.ts';
import { servePage } from './support/servePage.ts';
import type { OpenStorage } from './support/storagePage.ts';

declare const openStorage: OpenStorage;
declare let storage: Awaited<ReturnType<OpenStorage>>;

const KILLS = 20;
/** The others end the tab alone, which holds the files and writes them. */
const BROWSER_KILLS = 4;
const MOVES = 10;
const SECRET = `This is nobody's business: ${crypto.randomUUID()}`;

const directory = mkdtempSync(join(tmpdir(), 'storage-'));
let served: Awaited<ReturnType<typeof servePage>>;

beforeAll(async () => {
  served = await servePage('tests/support/storagePage.html');
}, 60_000);

afterAll(async () => {
  await served.close();
  rmSync(directory, { recursive: true, maxRetries: 3 });
});

/** A browser with its data in the folder of this name. */
function openPhone(name: string): Promise<BrowserContext> {
  return chromium.launchPersistentContext(join(directory, name), chromiumOptions);
}

async function openPage(phone: BrowserContext): Promise<Page> {
  const page = await phone.newPage();
  await page.goto(served.url);
  await page.evaluate(async () => {
    storage = await openStorage();
  });
  return page;
}

test('whoever is killed while writing loses nothing, and leaves nothing to read', async () => {
  let phone = await openPhone('killed');
  let reported = 0;
  for (let kills = 0; kills <= KILLS; kills++) {
    const page = await openPage(phone);
    const { counts, state } = await page.evaluate(() => storage.look());
    expect(state).toBe('ok');
    expect(counts[0]).toBe(counts[1]);
    expect(counts[0]).toBeGreaterThanOrEqual(reported);
    if (kills === KILLS) break;

    reported = await writeFor(page, 1 + (kills % 7));
    if (kills % (KILLS / BROWSER_KILLS)) {
      await crash(page, 'Page.crash', new Promise((resolve) => page.once('crash', resolve)));
    } else {
      await crash(page, 'Browser.crash', new Promise((resolve) => phone.once('close', resolve)));
      phone = await openPhone('killed');
    }
  }
  await phone.close();
  expect(filesHolding('/tested', 'killed')).not.toEqual([]); // the name of the database is no secret
  expect(filesHolding(SECRET, 'killed')).toEqual([]);
}, 120_000);

/** Goes on writing. Returns how much was reported after so many transactions. */
async function writeFor(page: Page, transactions: number): Promise<number> {
  const written: number[] = [];
  const enough = new Promise<void>((resolve) => {
    page.on('console', (message) => {
      const [, total] = /^written (\d+)/.exec(message.text()) ?? [];
      if (total && written.push(Number(total)) === transactions) resolve();
    });
  });
  page.evaluate((text) => storage.writeOn(text), SECRET).catch(() => {}); // ends with the page
  await enough;
  return written.at(-1) ?? 0;
}

async function crash(page: Page, command: 'Page.crash' | 'Browser.crash', end: Promise<unknown>) {
  const session = await page.context().newCDPSession(page);
  session.send(command).catch(() => {}); // the browser is gone before it answers
  await end;
}

function filesHolding(text: string, phone: string): string[] {
  return readdirSync(join(directory, phone), { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((file) => join(file.parentPath, file.name))
    .filter((file) => readFileSync(file).includes(text));
}

test('whoever is killed while an earlier version’s messages move finds all chats, each once', async () => {
  const phone = await openPhone('older');
  let page = await openPage(phone);
  const enter = (circle: string) => page.evaluate((name) => storage.enter(name), circle);
  const leaveOlder = (circle: string) => page.evaluate((name) => storage.leaveOlder(name), circle);
  await leaveOlder('user-0');
  const { duration, counts } = await enter('user-0');
  expect(counts).toEqual([{ messages: 3001, chats: 31, older: 0 }]);
  for (let i = 1; i < MOVES; i++) {
    const circle = `user-${i}`;
    await leaveOlder(circle);
    enter(circle).catch(() => {}); // ends with the page
    await sleep((duration * i) / MOVES);
    await crash(page, 'Page.crash', new Promise((resolve) => page.once('crash', resolve)));
    page = await openPage(phone);
    expect(await enter(circle)).toMatchObject({ counts });
  }
  await phone.close();
}, 60_000);

test('on a full device everything saved is still found, and written once there is space', async () => {
  const phone = await openPhone('full');
  const limitTo = await limiterOf(phone);
  const lengths = () => storage.texts().then((texts) => texts.map(({ length }) => length));

  let page = await openPage(phone);
  await limitTo(1);
  const full = page.evaluate(() => storage.write('x'.repeat(1e7)));
  await expect(full).rejects.toThrow('no space left');
  await page.evaluate(() => storage.save('x'.repeat(2e7)));
  expect(await page.evaluate(lengths)).toEqual([2e7]);

  await limitTo();
  await page.evaluate(() => storage.close());
  await limitTo(1);
  await page.close();
  page = await openPage(phone);
  expect(await page.evaluate(lengths)).toEqual([2e7]);
  await phone.close();
}, 60_000);

test('on a full device nobody’s key has to stay when they log out', async () => {
  const phone = await openPhone('full of keys');
  const before = await openPage(phone);
  const limitTo = await limiterOf(phone);
  await before.evaluate(() => storage.keepKey('A key'));
  await limitTo(1);
  await before.close();
  const page = await openPage(phone);
  await page.evaluate(() => storage.keepKey(''));
  expect(await page.evaluate(() => storage.keptKey())).toBe('');
  await phone.close();
}, 60_000);

test('on a full device a circle opens, and its older messages come once there is space', async () => {
  const phone = await openPhone('full of older ones');
  const page = await openPage(phone);
  const limitTo = await limiterOf(phone);
  const enter = () => page.evaluate(() => storage.enter('user-home'));
  await enter();
  await page.evaluate(() => storage.leaveOlder('user-home'));
  await limitTo(1);
  expect((await enter()).counts).toMatchObject([{ messages: 0 }]);
  await limitTo();
  expect((await enter()).counts).toMatchObject([{ messages: 3001, older: 0 }]);
  await phone.close();
}, 60_000);

/** Returns a function that limits how many bytes the page may store, or ends the limit. */
async function limiterOf(phone: BrowserContext) {
  const session = await phone.newCDPSession(await phone.newPage());
  const { origin } = new URL(served.url);
  return (quotaSize?: number) =>
    session.send('Storage.overrideQuotaForOrigin', { origin, quotaSize });
}
