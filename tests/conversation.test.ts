import { type Browser, chromium, type Page } from 'playwright';
import { expect as playwrightExpect } from 'playwright/test';
import { afterAll, beforeAll, test, vi } from 'vitest';
import { tellAbout } from '../dev/serveApp.ts';
import { type Peers, startPeers } from '../dev/startPeers.ts';
import type { ChatPerson } from './support/chatPage.tsx';
import { chromiumOptions } from './support/chromiumOptions.ts';
import { servePage } from './support/servePage.ts';

declare const person: ChatPerson;

const PHONE = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true };
const expect = playwrightExpect.configure({ timeout: 15_000 });

let peers: Peers;
let served: Awaited<ReturnType<typeof servePage>>;
let browser: Browser;
let ann: Page;
let bob: Page;

vi.setConfig({ testTimeout: 90_000 });

beforeAll(async () => {
  peers = await startPeers();
  tellAbout(peers);
  served = await servePage('tests/support/chatPage.html');
  browser = await chromium.launch(chromiumOptions);
  [ann, bob] = await Promise.all([somebody('Ann'), somebody('Bob')]);
}, 120_000);

afterAll(async () => {
  await browser.close();
  await served.close();
  await peers.close();
});

async function somebody(name: string): Promise<Page> {
  const context = await browser.newContext(PHONE);
  const page = await context.newPage();
  await page.goto(served.url);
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

/** Starts a new chat of the two, open on both phones. Returns its id. */
async function startChat(): Promise<string> {
  const code = await bob.evaluate(() => person.showCode());
  const id = await ann.evaluate(async (code) => {
    await person.scan(code);
    return person.startChat(code.pubkey);
  }, code);
  await bob.evaluate((id) => person.join(id), id);
  for (const page of [ann, bob]) await open(page, id);
  return id;
}

async function open(page: Page, id: string, anchorMsgId?: string): Promise<void> {
  await page.evaluate(([id, anchorMsgId]) => person.open(id, anchorMsgId), [
    id,
    anchorMsgId,
  ] as const);
}

async function write(page: Page, text: string): Promise<void> {
  await page.getByRole('textbox').fill(text);
  await page.getByRole('button', { name: 'Send', exact: true }).click();
}

test('two people write to each other, and find it again', async () => {
  const id = await startChat();
  const texts = ['Hello Bob', '<script>alert(1)</script> مرحبا Ann'];
  await write(ann, texts[0] ?? '');
  await expect(bob.getByText(texts[0] ?? '')).toBeVisible();
  await write(bob, texts[1] ?? '');
  await expect(ann.getByText(texts[1] ?? '')).toBeVisible();

  await ann.getByRole('textbox').fill('Not yet');
  await ann.getByRole('button', { name: 'Back' }).click();
  await expect(ann.getByText('Home')).toBeVisible();
  await expect.poll(() => ann.evaluate(() => person.hasUnsavedDraft())).toBe(false);
  await ann.goto('about:blank');
  texts.push('While you were away');
  await write(bob, texts[2] ?? '');
  await expect(bob.getByText(texts[2] ?? '')).toBeVisible();
  await ann.goto(served.url);
  await enter(ann);
  await open(ann, id);
  for (const text of texts) await expect(ann.getByText(text)).toBeVisible();
  await expect(ann.getByRole('textbox')).toHaveValue('Not yet');
});

test('what the relay has refused can be sent again', async () => {
  await startChat();
  await ann.evaluate(() => person.refuseNext());
  await write(ann, 'Are you there?');
  const mark = ann.getByRole('button', { name: 'Not sent. Send again' });
  await mark.click();
  await ann.getByRole('alertdialog').getByRole('button', { name: 'Send' }).click();
  await expect(bob.getByText('Are you there?')).toBeVisible();
  await expect(ann.getByText('Are you there?')).toHaveCount(1);
  await expect(mark).toHaveCount(0);
});

test('an answer leads to the old message that it quotes', async () => {
  const id = await startChat();
  await ann.evaluate((id) => person.fill(id, 300), id);
  await ann.getByRole('button', { name: 'Back' }).click();
  await expect(ann.getByText('Home')).toBeVisible();
  const old = ann.getByText('Message 90', { exact: true });
  await open(ann, id, '90'.padStart(64, '0'));
  await old.click({ button: 'right' });
  await ann.getByRole('menuitem', { name: 'Reply' }).click();
  await expect(ann.getByText(/: Message 90$/)).toBeVisible();
  await write(ann, 'Long ago');
  await expect(ann.getByText('Long ago')).toBeInViewport();
  await expect(old).toHaveCount(1); // in the quote
  await old.click();
  await expect(ann.getByText('Message 91')).toBeInViewport();
  await expect(ann.getByText('Long ago')).toHaveCount(0);
  await expect(bob.getByText('Long ago')).toBeVisible();
});
