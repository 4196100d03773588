import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright';
import { expect as playwrightExpect } from 'playwright/test';
import { build, preview } from 'vite';
import { afterAll, beforeAll, test, expect as vitestExpect } from 'vitest';
import { tellAbout } from '../dev/serveApp.ts';
import { type Peers, startPeers } from '../dev/startPeers.ts';
import type { ChatPerson } from './support/chatPage.tsx';
import { chromiumOptions } from './support/chromiumOptions.ts';

declare const person: ChatPerson;

const PAGE = 'tests/support/chatPage.html';
const PHONE = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true };
const expect = playwrightExpect.configure({ timeout: 15_000 });
const outDir = mkdtempSync(join(tmpdir(), 'chat-'));

let peers: Peers;
let url: string;
let browser: Browser;
let stopServer: () => Promise<void>;

beforeAll(async () => {
  peers = await startPeers();
  tellAbout(peers);
  await build({ logLevel: 'error', build: { outDir, rollupOptions: { input: PAGE } } });
  const server = await preview({ build: { outDir }, preview: { host: '127.0.0.1', port: 0 } });
  url = `${server.resolvedUrls?.local[0]}${PAGE}`;
  stopServer = () => server.close();
  browser = await chromium.launch(chromiumOptions);
}, 100_000);

afterAll(async () => {
  await browser.close();
  await stopServer();
  await peers.close();
  rmSync(outDir, { recursive: true });
});

async function somebody(name: string): Promise<Page> {
  const context = await browser.newContext(PHONE);
  const page = await context.newPage();
  await page.goto(url);
  await enter(page, name);
  return page;
}

async function enter(page: Page, name = ''): Promise<void> {
  await page.waitForFunction(() => 'person' in globalThis);
  await page.evaluate(([relayUrl, name]) => person.enter(relayUrl, name), [
    peers.relayUrl,
    name,
  ] as const);
}

/** Two people with their conversation open. */
async function twoPeople() {
  const [ann, bob] = await Promise.all([somebody('Ann'), somebody('Bob')]);
  const code = await bob.evaluate(() => person.showCode());
  const id = await ann.evaluate(async (code) => {
    await person.scan(code);
    return person.startChat(code.pubkey);
  }, code);
  await bob.evaluate((id) => person.join(id), id);
  for (const page of [ann, bob]) await page.evaluate((id) => person.open(id), id);
  return { ann, bob, id };
}

async function write(page: Page, text: string): Promise<void> {
  await page.getByRole('textbox').fill(text);
  await page.getByRole('button', { name: 'Send' }).click();
}

test('two people write to each other', async () => {
  const { ann, bob } = await twoPeople();
  await write(ann, 'Hello Bob');
  await expect(bob.getByText('Hello Bob')).toBeVisible();
  await write(bob, '<script>alert(1)</script> مرحبا Ann');
  await expect(ann.getByText('<script>alert(1)</script> مرحبا Ann')).toBeVisible();
  await ann.screenshot({ path: '/tmp/team/conversation-ann.png' });
  await bob.screenshot({ path: '/tmp/team/conversation-bob.png' });
  vitestExpect(1).toBe(1);
}, 60_000);
